#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// The summary of the draft is told once, when the match begins and the player sees it.
void run_draft_summary_voice(const CoachServices& services, const TickView& tick, bool game_is_in_front,
                             bool has_mayhem_voice);

}
