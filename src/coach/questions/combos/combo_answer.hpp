#pragma once
#include "coach/questions/answer_families.hpp"

namespace tarnivel::coach {

// Whether combos can be reckoned in this match, with the player's champion
bool are_combos_answered(const CoachLiveContext& context);

// Answers what a combo deals, below which health it kills and who would win, in place of the family's own answer, which
// it may go on from. The plan has the player's words on the combo: see plan_with_combo_intent.
Json answer_with_combo(const QuestionInputs& in, Json answer);

// For services that can't say for sure whom a question is about
Json refuse_unsure_target(const QuestionInputs& in);

}
