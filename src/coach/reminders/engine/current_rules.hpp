#pragma once
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

// Makes ready what the engine needs of the rules, whenever they have changed. False when they aren't well formed: then
// none of them holds.
bool take_reminder_rules(ReminderEngineState& state, const Json& rules);

}
