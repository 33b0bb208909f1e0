#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "coach/reminders/conditions/truth.hpp"
#include "coach/reminders/engine/evaluation.hpp"

namespace tarnivel::coach {

// What a pass knows of the player
struct PassPlayer {
    const Json& entry;  // his own among all players
    std::string_view team;
    double game_time = 0;
};

// Whether a rule holds, and whether that is new
struct RuleOutcome {
    Truth matched = Truth::unknown;
    bool rising = false;                   // it didn't hold before
    bool pulse = false;                    // something has just happened
    bool first_pass = false;               // of the time before a great monster, seen as it begins
    std::optional<std::string> signature;  // of what it rests on; it fires once for each
    bool new_evidence = false;
    Json facts = Json::object();   // for its text
    const Json* player = nullptr;  // whom it speaks of
};
RuleOutcome evaluate_rule_conditions(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player,
                                     const Json& rule);

// Remembers a value; whether it went from false to true, or grew, since the last time. The first time is never a rise.
bool note_flag_rise(ReminderEngineState& state, const std::string& key, bool value);
bool note_number_rise(ReminderEngineState& state, const std::string& key, double value);

}
