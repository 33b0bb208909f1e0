#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::sentences {

const Json& reminder_table();  // resources/service/reminders.json

// Before a phrase that may not be what the player means: he is asked.
constexpr std::string_view perhaps = "也许：";
constexpr std::string_view either = "｜";  // stands between two of which he chooses one

// What must hold for a reminder, in the phrases that the program reads
struct Conditions {
    Json phrases = Json::array();
    std::string_view joined = "and";  // or "or"; empty where he didn't say
    Json missing = Json::array();     // the numbers that the player left out
    std::string_view refusal;         // why the program can't know one of them: a key of the table's texts
    std::string_view why;             // why he is asked whether he means this, where he said something else: the same
    std::string left_out;             // words of his about when that they don't hold
    bool is_doubtful = false;
    std::optional<double> delay;  // seconds after them
};

// A number that was left out, "{?}" in the phrase, stays open: what it may be is "KIND FIELD" of the known conditions.
void leave_open(Conditions& conditions, std::string& phrase, std::string_view open);

}
