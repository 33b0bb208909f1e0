#pragma once
#include <optional>
#include "base/core/shared_json.hpp"
#include "coach/context/status_bubble.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/facts/strategic_trigger.hpp"

namespace tarnivel::coach {

// What the coach remembers of the match and a request for a strategy needs
struct StrategicTipMemory {
    SharedJson quest_state;                  // "quest_runtime_state_v1"
    Json events;                             // "coach_event_context_v1"
    std::optional<StatusLightEntry> status;  // as it was shown last
};

// What the backend is told when it is asked for a strategy: the match in short, the plan, and what a strategy may say
// and what it has to leave to the status lights.
Json build_strategic_tip_payload(const CoachServices& services, const TickView& tick, const StrategicTrigger& trigger,
                                 const StrategicTipMemory& memory);

}
