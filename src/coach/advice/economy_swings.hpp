#pragma once
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

struct EconomySample {
    double game_time = 0, lead = 0;  // of the player's team
};

// Takes in the lead of this moment. "economy_swing_window_v1" while a large lead of the last five minutes has become a
// deficit, or the other way round; else null.
Json observe_economy(std::vector<EconomySample>& samples, const EconomySample& now);

}
