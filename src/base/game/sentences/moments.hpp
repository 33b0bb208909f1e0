#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"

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
};

// A number that was left out, "{?}" in the phrase, stays open: what it may be is "KIND FIELD" of the known conditions.
void leave_open(Conditions& conditions, std::string& phrase, std::string_view open);

}
