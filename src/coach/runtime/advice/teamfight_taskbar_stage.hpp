#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// Keeps the facts about both teams up to date and shows the player what is known of his lane opponent,
// "coach-reference- update". What is to do in a fight is asked of the backend.
void run_teamfight_taskbar_stage(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

}
