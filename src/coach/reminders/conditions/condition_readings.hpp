#pragma once
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"

namespace tarnivel::coach {

// Completes what conditions read, once for each pass and before the rules: who is over the river, whose minions push
// and for how long, and the moments that a coach points out.
void complete_condition_readings(ConditionMemory& memory, Json& readings, const ConditionContext& context);

}
