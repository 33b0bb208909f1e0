#pragma once
#include <string>
#include "coach/runtime/coach_runtime.hpp"

namespace tarnivel::coach {

// Changes with the plan of the match and with that of the tasks. Takes the live state's lock.
std::string mainline_plan_key(GuardedLiveState& live);

// To be called without a lock, each time a plan has been accepted (after ++TickMemory::accepted_plans) and each time a
// plan of the tasks has been stored: gives up the tips that were asked for with the old plan in mind.
void refresh_plan_key_context(CoachRuntime& coach);

}
