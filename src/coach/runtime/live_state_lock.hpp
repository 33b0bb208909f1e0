#pragma once
#include "base/core/async.hpp"

namespace tarnivel::coach {

// Everything that the coach remembers of the running match, behind its one lock: coach/runtime/live_state.hpp.
struct CoachLiveState;
using GuardedLiveState = Guarded<CoachLiveState>;

}
