#pragma once
#include "coach/questions/answer_families.hpp"
#include "coach/questions/combos/combo_telling.hpp"

namespace tarnivel::coach {

// Turns what the player's combo deals into an answer on who would win, together with the answer that compares their
// levels, items and champions.
void tell_fight(ComboTelling& telling, const ReckonedCombo& combo, const QuestionInputs& in, const Json& strength);

// Without any figures of the player's combo, too. Both texts are replaced.
struct SpokenAndWritten {
    std::string line, caption;
};
SpokenAndWritten tell_enemys_damage_unknown(const QuestionInputs& in, const Json& strength);

// "You can kill him" is nothing to promise by a comparison.
std::string softened(std::string_view text);

}
