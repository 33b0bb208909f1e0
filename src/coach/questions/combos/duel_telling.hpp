#pragma once
#include "coach/questions/answer_families.hpp"
#include "coach/questions/combos/combo_telling.hpp"

namespace tarnivel::coach {

// Lets both combos meet. False when too little is known of the enemy's for a line; what is known of his defenses stands
// in the caption all the same.
bool tell_duel(ComboTelling& telling, const ReckonedCombo& combo, const QuestionInputs& in, const Json& strength);

// "With skills ready and if they cannot prevent it, a full combo can kill below 50% health"; empty when that's unsure
std::string kill_sentence(const ReckonedCombo& combo);

}
