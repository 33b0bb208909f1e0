#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// Whether a line of the match plan's narration may be spoken; and whether one that began on the loading screen may go
// on.
bool mainline_narration_current(const CoachServices& services, const Json& narration);
bool loading_narration_current(const CoachServices& services, const Json& narration);

}
