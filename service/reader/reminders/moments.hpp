#pragma once
#include <algorithm>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::reader {

const Json& reminder_table();  // service/resources/reminders.json

// Before a phrase that may not be what the player means: he is asked.
constexpr std::string_view perhaps = "也许：";
constexpr std::string_view either = "｜";  // stands between those of which he chooses one
std::string in_doubt(std::string_view phrase);

// What he said of when a reminder shall come that its moment doesn't hold
struct LeftOut {
    std::string words;  // his own, for him to read
    int more = 0,       // that say more than such a moment holds
        usual = 0,      // of all that could tell of a moment
        amounts = 0;
    std::string_view excluded;           // "isn't low": what the moment holds, and he doesn't want
    bool is_until = false;               // by then it is over
    std::vector<std::string_view> held;  // the words that it does hold, as they stand in the sentence

    bool holds(std::string_view word) const {
        return std::ranges::any_of(held, [&](std::string_view each) { return each.data() == word.data(); });
    }
};

// What must hold for a reminder, in the phrases that the program reads
struct Conditions {
    Json phrases = Json::array();
    std::string_view joined = "and";  // or "or"; empty where he didn't say
    Json missing = Json::array();     // the numbers that the player left out
    std::string_view refusal;         // why the program can't know one of them: a key of the table's texts
    std::string_view why;             // why he is asked whether he means this, where he said something else: the same
    LeftOut left_out;
    int guessed = 0;              // of what the moment needs, how much he didn't say
    bool is_unsure = false;       // of whom he speaks, or whether that is all
    std::optional<double> delay;  // seconds after them
    bool is_for_once = false;     // though it goes on to happen: "our third dragon"
};

// A number that was left out, "{?}" in the phrase, stays open: what it may be is "KIND FIELD" of the known conditions.
void leave_open(Conditions& conditions, std::string& phrase, std::string_view open);

}
