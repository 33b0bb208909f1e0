#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Where the enemy jungler is expected, worded so that nobody takes it for something that was seen
// ("enemy_jungle_tracking_strategy_input_v1"). The document holds his tracking at some depth; null without it.
Json build_enemy_jungler_hypothesis(const Json& live_context);

}
