#pragma once
#include "coach/runtime/coach_runtime.hpp"

namespace tarnivel::coach {

// Once the phase has its plan: asks for another one when the match has turned against what the plan expected, and has
// stayed so for a while.
void look_for_turn(CoachRuntime& coach, const TickView& tick, std::string_view phase, std::uint64_t session);

}
