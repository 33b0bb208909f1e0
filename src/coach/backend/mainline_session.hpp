#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// What the League client knows of the game's version and queues, as the coach sends it along; null when it knows
// nothing
Json mainline_session_context(const CoachServices& services, const Json& snapshot);

}
