#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// Shows and speaks what the plan for this line-up has to say at this moment.
void run_lineup_cues_runtime(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

}
