/*
 * Puts the opening facts, the enemies' skills and the quest plan into one JSON under a single
 * lock, so that the three belong to the same moment.
 */
#include "coach/runtime/replay_reference.hpp"
#include "coach/runtime/live_state.hpp"

namespace tarnivel::coach {

Json replay_coach_reference(GuardedLiveState& live) {
    const auto state = live.lock();
    return Json::object({{"openingAdvisor", state->tick.mainline.opening_facts},
                         {"enemySkillContext", state->enemy_skills},
                         {"questPlan", *state->quests.current_quest_plan}});
}

}
