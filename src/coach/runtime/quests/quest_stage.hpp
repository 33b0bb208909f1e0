#pragma once
#include "base/core/shared_json.hpp"
#include "coach/runtime/quests/plan_requests.hpp"

namespace tarnivel::coach {

// Makes the player's tasks of this tick, keeps them and tells them when something has changed. Asks the backend for
// another plan when the match calls for one.
void run_quest_stage(const CoachServices& services, GuardedLiveState& live, const TickView& tick,
                     const PlanSettled& settled);

// For whoever comes later
void cache_quest_state(const CoachServices& services, const SharedJson& quest_state);
void emit_quest_state(const CoachServices& services, const Json& quest_state);

}
