#include "coach/runtime/reminder_phases.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void handle_reminder_phase_change(const CoachServices&, GuardedLiveState&, std::string_view) {
    missing<"reminders: notices by phase">();
}

}
