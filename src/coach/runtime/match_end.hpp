#pragma once
#include "coach/runtime/coach_runtime.hpp"

namespace tarnivel::coach {

// For ticks without a match: what was remembered of the last one is let go, and its quests are rated and kept. May be
// called again and again.
void end_match(CoachRuntime& coach);

}
