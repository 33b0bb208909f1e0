#pragma once
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

// Whether the enemy of a lane has left it towards the player, by the readings' `roamWindows`
ConditionAnswer evaluate_roam_condition(const Json& condition, const ConditionContext& context);

}
