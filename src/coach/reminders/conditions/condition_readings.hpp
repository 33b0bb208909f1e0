#pragma once
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"

namespace tarnivel::coach {

// Completes what conditions read, once for each pass and before the rules: how long the minions have been where they
// are, and the moments that a coach points out.
void complete_condition_readings(ConditionMemory& memory, Json& readings, const ConditionContext& context);

}
