#pragma once
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/status/status_conditions.hpp"
#include "coach/runtime/status/status_outcome.hpp"

namespace tarnivel::coach {

// What the player is told about opponents: who returns to the lane, who has bought something important, who has used up
// a ward. The return timers come with every tick, outside a match as empty ones.
void tell_match_notices(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions,
                        StatusOutcome& outcome);

}
