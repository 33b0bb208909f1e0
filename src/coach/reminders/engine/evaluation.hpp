#pragma once
#include <vector>
#include "coach/reminders/conditions/reminder_pass.hpp"

namespace tarnivel::coach {

struct ReminderEngineState;

// The notices of the rules that fire at this moment, in their order. Everything that must be remembered is in the
// state.
std::vector<Json> evaluate_reminder_rules(ReminderEngineState& state, const ReminderPass& pass);

}
