#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>
#include "coach/reminders/conditions/condition_memory.hpp"

namespace tarnivel::coach {

struct ReminderEngineState;

// What the conditions of one rule remember, as it was before a pass. A reminder that has to wait gets it back, so that
// what it rests on is news until it comes.
class RuleMemory {
public:
    RuleMemory(const ReminderEngineState& state, std::string rule_id);
    void put_back(ReminderEngineState& state) const;

private:
    std::string rule_id_;
    std::vector<std::pair<std::string, Json>> values_;
    std::vector<std::pair<std::string, Latch>> latches_;
    std::optional<bool> held_;
};

void forget_conditions(ReminderEngineState& state, const std::string& rule_id);  // the rule begins anew

}
