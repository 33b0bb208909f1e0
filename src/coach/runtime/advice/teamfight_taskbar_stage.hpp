#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// Asks the backend what the player's part in fights is, once for a match and line-up.
void run_teamfight_profile_stage(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

// Keeps the facts about both teams up to date, and shows the player what is known of his lane opponent,
// "coach-reference-update". Where a fight for a great monster begins, the backend is asked what he is to do in it,
// "teamfight-taskbar-update".
void run_teamfight_taskbar_stage(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

}
