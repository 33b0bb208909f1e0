#pragma once
#include "coach/combo/champion_mechanics.hpp"

// Which spells of a combo are cast twice, or again.
namespace tarnivel::coach {

// Spells that stand for both of their casts when the combo has them once. False ends the action.
bool cast_twice_in_one(ComboRun& run, SpellCast& cast);
// The second cast of a spell that consists of two, which waits for no cooldown. Only counts where the target's health
// is followed.
bool is_second_half(const ComboRun& run, const SpellCast& cast);
bool may_repeat_after_cooldown(const ComboRun& run, std::string_view action);

}
