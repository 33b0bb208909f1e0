#pragma once
#include <optional>
#include "coach/runtime/coach_runtime.hpp"

namespace tarnivel::coach {

// The match, player and line-up that the plan is for, once they are known and the player wants a plan for this phase.
struct MainlineSession {
    MatchRole role = MatchRole::unknown;
    std::uint64_t number = 0;
};
std::optional<MainlineSession> mainline_session_gate(CoachRuntime& coach, const Json& client_context,
                                                     std::string_view phase, double game_time);

}
