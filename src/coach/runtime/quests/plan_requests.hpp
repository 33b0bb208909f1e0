#pragma once
#include <functional>
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// What the jungler's last status says of the jungle; both null when there is none.
struct QuestJungleContext {
    Json state, status;
};
QuestJungleContext quest_jungle_context(GuardedLiveState& live, const TickView& tick);

// Called without a lock when the backend has answered, or failed to
using PlanSettled = std::function<void()>;

// Asks the backend for a plan for this phase if another one may be due. The answer comes in a later tick.
void request_plan_if_due(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                         std::string_view phase, const PlanSettled& settled);

}
