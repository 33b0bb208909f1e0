#pragma once
#include "coach/questions/combos/combo_telling.hpp"

namespace tarnivel::coach {

// What stands beside the spoken line: the combo with its damage and all that this rests on, and the same as figures
ComboTelling combo_caption(const ReckonedCombo& combo);

}
