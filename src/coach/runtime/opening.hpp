#pragma once
#include "coach/runtime/coach_runtime.hpp"

// What the coach tells of the plan for the match: on the loading screen and as the match goes on.
namespace tarnivel::coach {

void run_pregame_teaching_pass(CoachRuntime& coach);

// Every tick
void emit_economy_overlay(CoachRuntime& coach, const TickView& tick);
std::string_view emit_mainline_phase(CoachRuntime& coach, const TickView& tick);  // told when it changes
void emit_teaching_signal(CoachRuntime& coach, const TickView& tick);

}
