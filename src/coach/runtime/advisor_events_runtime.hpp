#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/notices/advisor_events.hpp"
#include "coach/runtime/live_state_lock.hpp"

// Great monsters: every window is told when they appear, and the player hears of it ahead.
namespace tarnivel::coach {

void run_advisor_notices_tick(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

// "coach_objective_timers_v1"
Json objective_timers_snapshot(const GuardedLiveState& live);

// Whether one is to be announced before a line of this length has ended.
bool objective_advisory_due_within(const AdvisorEventsState& state, std::uint64_t now_ms, std::uint64_t speech_ms);

// Whether a reminder to shop would still be speaking when a monster is to be announced.
bool supply_reminder_yields_to_objective(const CoachServices& services, const GuardedLiveState& live,
                                         const Json& coach_decision, std::uint64_t now_ms);

}
