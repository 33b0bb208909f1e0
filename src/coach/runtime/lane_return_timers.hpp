#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// When dead opponents are back in their lanes: "coach_lane_return_timers_v1", empty where there is nothing to tell.
Json lane_return_timers_payload(const CoachServices& services, const GuardedLiveState& live);

}
