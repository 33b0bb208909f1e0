/*
 * Each of these entry points for the overlay and the ticks ignores its arguments and calls
 * `missing` with its own label.
 */
#include "coach/reminders/engine/coach_notices_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void mark_overlay_main_ready(const bridge::ServiceContext&) { missing<"reminders: notices on the main overlay">(); }
void run_coach_notices_tick(const CoachServices&, const TickView&) { missing<"reminders: engine">(); }
void handle_reminder_phase_change(const CoachServices&, std::string_view) { missing<"reminders: notices by phase">(); }

}
