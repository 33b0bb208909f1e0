#pragma once
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

// The first enemy the condition speaks of who is still without Flash, with the facts "flash_in" (seconds), "position"
// and "flash_champion"
ConditionAnswer evaluate_flash_down(const Json& condition, const ConditionContext& context);

}
