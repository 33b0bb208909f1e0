#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The main overlay's page can show notices from here until its window is closed.
void mark_overlay_main_ready(const bridge::ServiceContext& context);

// Every tick: the player's own reminders are watched, and those that are due become notices.
void run_coach_notices_tick(const CoachServices& services, const TickView& tick);
// Every tick, outside a match too: some reminders belong to a phase.
void handle_reminder_phase_change(const CoachServices& services, std::string_view phase);

}
