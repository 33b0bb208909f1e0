#pragma once
#include "coach/jungle/lane_plan.hpp"

namespace tarnivel::coach {

// From the lanes that the coach's plan rates, and from the quest plan's current tasks. Either may be null.
JunglePlanLaneBias build_jungle_plan_lane_bias(const Json& coach_plan, const Json& quest_plan);

}
