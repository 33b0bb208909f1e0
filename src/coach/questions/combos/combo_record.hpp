#pragma once
#include "coach/questions/combos/combo_telling.hpp"

namespace tarnivel::coach {

// What a combo's figures were reckoned from, for whoever looks at an answer later
Json combo_record(const ReckonedCombo& combo);

}
