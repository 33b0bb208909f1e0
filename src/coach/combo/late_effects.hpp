#pragma once
#include "coach/combo/combo_run.hpp"

// What is settled once all actions of a combo are done. False when a value is missing that decides it.
namespace tarnivel::coach {

bool burn_with_liandrys(ComboRun& run);
bool strike_with_heartsteel(ComboRun& run);
bool strike_with_stormsurge(ComboRun& run);
bool return_spirit(ComboRun& run);

// Yone comes back before the combo ends.
void return_early(ComboCombat& combat);

}
