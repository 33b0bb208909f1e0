#pragma once
#include <cstdint>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// Every tick: the player's own reminders are watched, and those that are due become notices.
void run_coach_notices_tick(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

// Tells the pages of the countdowns that run.
void emit_reminder_timers(const CoachServices& services, GuardedLiveState& live, std::uint64_t now_ms);

}
