#pragma once
#include <variant>
#include "coach/reminders/authoring/reminder_request.hpp"

// Makes a rule of what a player has asked for, or one question about what is still open.
namespace tarnivel::coach {

struct RuleChange {
    Json rule;   // as it will be stored; for a deletion the one that goes
    Json rules;  // the whole list with the change
};
struct ClarifyChoice {
    std::string label, reply;  // what the player reads, and what counts as his answer
};
struct Clarification {
    std::string message;
    MissingSlot missing;
    std::vector<ClarifyChoice> choices = {};
};
using ComposeOutcome = std::variant<RuleChange, Clarification>;

// The id is for a new rule; nobody else may have it.
ComposeOutcome compose_rule_change(const LocalReminderRequest& request, const Json& rules, std::string_view new_id);

}
