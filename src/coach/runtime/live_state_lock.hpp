#pragma once
#include "base/core/async.hpp"

namespace tarnivel::coach {

// Everything that the coach remembers of the running match, behind its one lock: coach/runtime/live_state.hpp. While
// there is a coach, it is one of the application's managed objects.
struct CoachLiveState;
using GuardedLiveState = Guarded<CoachLiveState>;

}
