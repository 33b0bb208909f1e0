#pragma once
#include <string>
#include "coach/questions/combos/combo_telling.hpp"

// What a friend beside the player would say of his combo, without what it was reckoned from. Pieces of a sentence, the
// first letters as within one.
namespace tarnivel::coach {

std::string damage_words(const ReckonedCombo& combo);  // "full combo does about 1100, 1580 with Ignite"
// "Ahri dies below 830 health"; empty where that isn't known
enum class WithIgnite : bool { unless_needed, too };
std::string kill_words(const ReckonedCombo& combo, WithIgnite ignite);
std::string enemy_name(const ReckonedCombo& combo);
std::string hit_condition(const ReckonedCombo& combo);  // a sentence: what all of it rests on

}
