#pragma once
#include "coach/combo/champion_mechanics.hpp"

namespace tarnivel::coach {

// Records a spell that lands otherwise than once under its own letter, where that is all there is to it; false for all
// others.
bool record_spell_hits(ComboRun& run, const SpellCast& cast);

// What the reckoning leaves out of a spell, when it is cast and when it has landed. True when there is something.
bool note_spell(ComboRun& run, std::string_view action);
void note_spell_effects(ComboRun& run, std::string_view action);
// Whether items and runes react to a spell. Some land too late for that, which is noted.
bool sets_off_effects(ComboRun& run, std::string_view action);

}
