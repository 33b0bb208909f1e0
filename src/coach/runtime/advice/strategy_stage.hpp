#pragma once
#include "coach/runtime/coach_runtime.hpp"

namespace tarnivel::coach {

// Looks whether a support has a decision to make on which the backend may advise him. Only while the backend says so,
// and only with what the sidecar sees of the map.
void run_strategic_tip_stage(CoachRuntime& coach, const TickView& tick);

}
