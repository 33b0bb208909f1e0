#pragma once
#include <optional>
#include <span>
#include "base/core/json.hpp"
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

const Json& reminder_table();  // resources/service/reminders.json

// Before a phrase that may not be what the player means: he is asked.
constexpr std::string_view perhaps = "也许：";

// What must hold for a reminder, in the phrases that the program reads
struct Conditions {
    Json phrases = Json::array();
    std::string_view joined = "and";  // or "or"; empty where he didn't say
    Json missing = Json::array();     // the numbers that the player left out
    std::string_view refusal;         // why the program can't know one of them: a key of the table's texts
    bool needs_sign = false;          // "dying" may as well be what he wants to hear about
    bool is_guess = false;            // no word joins them, so one may be what he wants to hear about
};

// A number that was left out, "{?}" in the phrase, stays open: what it may be is "KIND FIELD" of the known conditions.
void leave_open(Conditions& conditions, std::string& phrase, std::string_view open);

// Where something else sets a moment off from the rest of the sentence, it may have words that have no part in it. With
// some that aren't known at all the player is asked whether that is what he means.
enum class Strictness { strict, lenient };

// Words that say nothing but when. Each must have its part in it, else nothing is understood.
std::optional<Conditions> read_conditions(std::span<const Word> words, Strictness strictness = Strictness::strict);

}
