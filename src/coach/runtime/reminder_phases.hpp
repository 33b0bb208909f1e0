#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// Every tick, outside a match too: some reminders belong to a phase of the League client.
void handle_reminder_phase_change(const CoachServices& services, GuardedLiveState& live, std::string_view phase);

}
