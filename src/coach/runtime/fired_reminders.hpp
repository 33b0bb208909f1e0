#pragma once
#include <vector>
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

struct RulesInForce {
    const Json& rules;
    bool live_bubbles = false;  // their notices are shown in this role
};
// "coach_reminder_fired_v1", without what only the library knows
Json fired_reminder_record(const TickView& tick, const RulesInForce& in_force, const Json& notice);

// While a match is recorded, every reminder that fires leaves a trace in the recording.
void record_fired_reminders(const CoachServices& services, const TickView& tick, const RulesInForce& in_force,
                            const std::vector<Json>& fired);

}
