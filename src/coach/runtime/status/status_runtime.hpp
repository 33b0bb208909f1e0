#pragma once
#include <optional>
#include <string>
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/status/status_conditions.hpp"
#include "coach/runtime/status/status_inputs.hpp"
#include "coach/runtime/status/status_outcome.hpp"

// Once a tick the coach's evidence becomes what the player sees: notices about opponents, and the status of his role.
namespace tarnivel::coach {

// The stage as a whole. Without inputs it prepares them itself.
void run_status_pipeline(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                         std::optional<StatusInputs> inputs, bool requests_are_ready);

// The judgement alone. The tick's role is the user's, empty when it isn't known.
StatusOutcome judge_status(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions,
                           std::optional<StatusInputs> inputs);

}
