#pragma once
#include "coach/runtime/coach_runtime.hpp"

namespace tarnivel::coach {

// One second of the coach: outside a match it keeps its memory tidy; within one it reads the game, and its stages run
// in their fixed order.
Result<> run_coach_tick(CoachRuntime& coach, const TickScope& scope);

}
