#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

struct ReminderEngineState;

// Whether a rule holds, and whether that is new
struct RuleOutcome {
    Truth matched = Truth::unknown;
    bool rising = false;                   // it didn't hold before
    bool pulse = false;                    // something has just happened
    bool settled = true;                   // nothing is left that must last a little longer
    bool any_definite = false;             // some condition has said yes or no
    bool all_level = false;                // it rests on states that last, and on nothing that happens
    bool all_hold = false;                 // every one of its conditions does
    bool first_pass = false;               // of the time before a great monster, seen as it begins
    std::optional<std::string> signature;  // of what it rests on; it fires once for each
    bool new_evidence = false;
    bool redelivery = false;             // the last notice on this evidence wasn't heard
    std::optional<std::uint8_t> clause;  // of a rule with logic: the way in which it holds

    // What it speaks of. The pointers lead into the pass's match and readings.
    Json facts = Json::object();
    const LivePlayer* player = nullptr;
    const LiveItem* item = nullptr;
    const Json* jungle_call = nullptr;
    std::optional<std::string> event_key;
    std::vector<Json> resource_evidence;
    bool shows_evidence = false;  // its notice holds no longer than that evidence
};
RuleOutcome evaluate_rule_conditions(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player,
                                     const Json& rule);

}
