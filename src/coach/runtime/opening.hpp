#pragma once
#include "coach/runtime/coach_runtime.hpp"

// What the coach tells of the plan for the match: on the loading screen and as the match goes on.
namespace tarnivel::coach {

void run_pregame_teaching_pass(CoachRuntime& coach);

// The match, player and line-up that the plan is for, once they are known and the player wants a plan for this phase.
struct MainlineSession {
    std::string role;
    std::uint64_t number = 0;
};
std::optional<MainlineSession> mainline_session_gate(CoachRuntime& coach, const Json& client_context,
                                                     std::string_view phase);

// Every tick
void emit_economy_overlay(CoachRuntime& coach, const TickView& tick);
std::string_view emit_mainline_phase(CoachRuntime& coach, const TickView& tick);  // told when it changes
void emit_teaching_signal(CoachRuntime& coach, const TickView& tick);

}
