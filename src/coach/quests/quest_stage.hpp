#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// The player's tasks after this tick; null while nothing can be said of them.
Json run_quest_stage(const CoachServices& services, const TickView& tick);

// How a match went by its tasks: "quest_phase_rating_v1"; null when there is nothing to rate.
Json build_quest_phase_rating(const Json& quest_state);

}
