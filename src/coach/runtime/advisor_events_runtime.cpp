#include "coach/runtime/advisor_events_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_advisor_notices_tick(const CoachServices&, GuardedLiveState&, const TickView&) {
    missing<"coach: notices of great monsters">();
}

Json objective_timers_snapshot(const GuardedLiveState&) { return missing<"coach: notices of great monsters", Json>(); }

bool supply_reminder_yields_to_objective(const CoachServices&, const GuardedLiveState&, const Json&, std::uint64_t) {
    return missing<"coach: notices of great monsters", bool>();
}

}
