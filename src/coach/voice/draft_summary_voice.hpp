#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// The summary of the draft is told once, when the match begins and the player sees it.
void run_draft_summary_voice(const CoachServices& services, const TickView& tick, bool game_is_in_front,
                             bool has_mayhem_voice);
void stop_draft_summary_voice();  // the player speaks

// Whether this window may speak the summary now
bool draft_summary_may_speak(std::string_view window, const Json& card);

}
