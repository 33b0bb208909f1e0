#pragma once
#include "coach/questions/combos/combo_telling.hpp"

namespace tarnivel::coach {

// The last touch to an answer about damage: a caption that can be read in a fight, and what is left when the ability
// misses that the player named.
void finish_damage_answer(ComboTelling& telling, const ReckonedCombo& combo);

// What each ability's miss costs, the most first; only of those that were looked through
std::vector<const SlotLoss*> reviewed_losses(const ScenarioAnalysis& analysis);

}
