#pragma once
#include <memory>
#include <vector>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// For developers who have switched the capture on, see coach/context/realtime_coach_trace.hpp
namespace tarnivel::coach {

void capture_quest_tick(const CoachServices& services, GuardedLiveState& live, const TickView& tick);
void capture_final_quest_state(const CoachServices& services, const Json& quest_state, const Json& rating);

}
