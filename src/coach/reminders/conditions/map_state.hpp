#pragma once
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

// Of the seventeen kinds about the map around the player: where he and others are, waves, fights and monsters
ConditionAnswer evaluate_map_state_condition(const Json& condition, const ConditionContext& context);

}
