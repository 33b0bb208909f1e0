#pragma once
#include "coach/questions/answer_families.hpp"
#include "coach/questions/combos/combo_telling.hpp"
#include "coach/questions/combos/enemy_combo.hpp"

namespace tarnivel::coach {

// What our data says of enemies beside their stats: how far a combo's figures can be trusted, and how they rank their
// spells. It says neither for any champion yet, so that no duel has a verdict.
struct EnemyKnowledge {
    decltype(combo_coverage)* coverage_of = combo_coverage;
    SpellRanks ranks;
};

// Lets both combos meet. False when too little is known of the enemy's for a line; what is known of his defenses stands
// in the caption all the same.
bool tell_duel(ComboTelling& telling, const ReckonedCombo& combo, const QuestionInputs& in, const Json& strength,
               const EnemyKnowledge& known = {});

// "With skills ready and if they cannot prevent it, a full combo can kill below 50% health"; empty when that's unsure
std::string kill_sentence(const ReckonedCombo& combo);

}
