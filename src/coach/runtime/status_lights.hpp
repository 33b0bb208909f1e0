#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/guidance/guidance_card.hpp"
#include "coach/runtime/live_state_lock.hpp"

// Statuses on their way to the overlays, as jobs after the tick. By then each must still be the one that the authority
// has chosen.
namespace tarnivel::coach {

void display_status_lights(const CoachServices& services, GuardedLiveState& live, Json status);

// Does nothing when the overlays know already.
void publish_status_clear(const CoachServices& services, GuardedLiveState& live, const StatusClear& clear);
void queue_status_clear(const CoachServices& services, GuardedLiveState& live, StatusClear clear);

}
