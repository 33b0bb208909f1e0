#pragma once
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>
#include "coach/reminders/engine/rule_evaluation.hpp"

// What happens to a rule that holds, and is news: whether it may fire now, and what becomes of it.
namespace tarnivel::coach {

struct ReminderEngineState;

struct FiringPass {
    ReminderEngineState& state;
    const ReminderPass& pass;
    const PassPlayer& player;
    std::vector<Json> notices;
    // Branches of one rule may answer the same call together: by rule and call.
    std::set<std::pair<std::string, std::string>> answered_calls;
};

struct FiringRule {
    const Json& rule;
    const std::string& id;
    const std::string& version;  // the rule in JSON
    const RuleOutcome& outcome;
    bool has_waited = false;  // its call had to wait for the one before

    // What the player is told, be it that he doesn't hear it: the text with what is known now. None while a fact for it
    // is missing.
    std::optional<std::string> line;
    Json merged;  // the rules for which it speaks, with their lines: [{ruleId, text}]
};

// The rule's own limits, the distance to others on the same topic, and the jungler's calls
bool may_fire(FiringPass& pass, const FiringRule& firing);

// Fires it, unless others have said the same.
void fire_rule(FiringPass& pass, const FiringRule& firing);

std::uint64_t rule_cooldown_ms(const Json& rule);
std::optional<std::pair<std::string, std::string>> call_release_key(const FiringRule& firing);

}
