#pragma once
#include <string>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

// Whether to leave now for the great monsters that appear soon: coach/questions/fights with what is known at the moment
namespace tarnivel::coach {

// For the panel of the scoreboard: what it is worth to go to the next one, or not to. Null where that isn't known.
Json next_trip_value(const CoachServices& services, GuardedLiveState& live, const TickView& tick);

// What rules with a "resource_call" wait for, {readings, unavailable}; null between two polls, and without such rules.
Json objective_call_readings(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                             const Json& rules);

}
