#pragma once
#include "base/core/json.hpp"

// What was seen on the screen beside a recorded sample. It isn't what the game reported, and says so.
namespace tarnivel::recording {

Json visual_observation_summary(const Json& sample);  // whether it is recent and sure enough, as "usable"
Json player_perspective_positions(const Json& model);
Json observed_health(const Json& model);
Json teammate_hud_state(const Json& model);

}
