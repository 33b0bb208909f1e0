#pragma once
#include <vector>
#include "coach/reminders/engine/rule_evaluation.hpp"

namespace tarnivel::coach {

struct ReminderEngineState;

// What the opening card says in the first minutes, each thing once and at its time. These notices come from no rule.
std::vector<Json> run_opening_queue(ReminderEngineState& state, const ReminderPass& pass, const PassPlayer& player);

}
