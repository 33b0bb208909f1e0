#pragma once
#include <cstdint>
#include "base/core/json.hpp"

// What a status says about the jungle, for those who don't read its wording
namespace tarnivel::coach {

struct JungleStatusMoment {
    double game_time = 0;
    std::uint64_t now_ms = 0;
};

// "jungle_live_verdict_v1"; null for a bubble that isn't about the jungle
Json evaluate_jungle_status(const Json& bubble, JungleStatusMoment moment);
// "jungle_live_state_v1": the verdict with its evidence. Null without a verdict.
Json build_jungle_live_state(const Json& bubble, const Json& verdict, const Json& tracking, JungleStatusMoment moment);

}
