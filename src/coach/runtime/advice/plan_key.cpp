/*
 * Builds the plan key as text under the live lock, which is released before the key is passed on.
 */
#include "coach/runtime/advice/plan_key.hpp"
#include "base/core/json_fields.hpp"
#include "coach/runtime/request_upkeep.hpp"

namespace tarnivel::coach {

std::string mainline_plan_key(GuardedLiveState& live) {
    const auto state = live.lock();
    const QuestPlanTicketSlot& tickets = state->quests.plan_request_generation;
    // Id p7, epoch 2, 5 applied, 3 accepted: p7:(2, 5):3; another accepted plan gives p7:(2, 5):4.
    return fmt::format("{}:({}, {}):{}", json_first_string(state->quests.current_quest_plan, {"planId", "plan_id"}),
                       tickets.epoch, tickets.applied_count, state->tick.accepted_plans);
}

void refresh_plan_key_context(CoachRuntime& coach) { update_plan_key_context(coach, mainline_plan_key(coach.live)); }

}
