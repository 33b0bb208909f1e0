#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/roles.hpp"

namespace tarnivel::coach {

struct PlanExpectation {
    MatchRole role = MatchRole::unknown;
    double game_time = 0;
    const Json& power;  // how things stand: build_runtime_power_state()
    const Json &live_policy_context, &coach_plan, &coach_session_profile;
};

// The plan takes the player's side for the weaker or for the stronger one. Null while that is true or not known; else
// "expectation_vs_actual": a turn of the match, which asks for another plan once it has held for a while.
Json detect_expectation_deviation(const PlanExpectation& plan);

}
