#pragma once
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// Between two ticks: reminders that wait for the enemy jungler are asked again as soon as he may have been seen.
void run_sighting_pass(const CoachServices& services, GuardedLiveState& live, const Scope& scope);

// What portraits and minimap show of everybody, once in a tick. Whether anything was learned from it.
bool update_panel_sightings(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

}
