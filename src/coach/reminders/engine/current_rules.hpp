#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

struct ReminderEngineState;

// Makes ready what the engine needs of the rules, whenever they have changed. False when they aren't well formed: then
// none of them holds.
bool take_reminder_rules(ReminderEngineState& state, const Json& rules);

}
