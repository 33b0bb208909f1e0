#pragma once
#include "base/core/json.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// What the coach knew of the match's plan, to be kept with its recording
Json replay_coach_reference(GuardedLiveState& live);

}
