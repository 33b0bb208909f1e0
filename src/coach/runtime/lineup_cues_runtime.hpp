#pragma once
#include <cstdint>
#include "coach/context/tick_view.hpp"
#include "coach/notices/lineup_cues.hpp"
#include "coach/runtime/live_state_lock.hpp"

// Shows and speaks what the plan for this line-up has to say at this moment.
namespace tarnivel::coach {

void run_lineup_cues_runtime(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

// Below: its steps.

// Nothing is told any more for now, so what waited for another line's end counts as told.
void sweep_finished_lineup_cues(LineupCueState& state);

// The card's line must have begun by then, if there is one.
void limit_speech_start(Json& card, std::uint64_t start_before_ms);

}
