#pragma once
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/status/status_conditions.hpp"
#include "coach/runtime/status/status_outcome.hpp"

// From the status that the authority has chosen to what is shown, noted and recorded of it.
namespace tarnivel::coach {

struct ChosenStatus {
    std::shared_ptr<const Json> decision;  // null when there is nothing to say
    const Json& visual_evidence;
    const Json& occlusion;  // who hides the player's icon; null when nobody does
};
void deliver_status(CoachLiveState& state, const TickView& tick, const StatusConditions& conditions,
                    const ChosenStatus& chosen, StatusOutcome& outcome);

// Nothing is to be shown any more, for a reason that the display knows. Gives what must be taken away.
StatusClear update_status_display(CoachLiveState& state, const TickView& tick, std::string_view reason);

}
