/*
 * Hands each request for a match's rating on to missing.
 */
#include "coach/quests/quest_stage.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json build_quest_phase_rating(const Json&) { return missing<"quests: rating of a match", Json>(); }

}
