#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Whether the health bars that the sidecar read on the screen may be used for a lane: the camera looks at it, and every
// living enemy who plays there was seen and recognised. Any doubt is a no.
bool camera_health(const Json& observation, const Json& lane_state, std::string_view lane);

// What the healthiest enemy of the lane has left, as part of a full bar; none when the bars may not be used.
std::optional<double> camera_enemy_health(const Json& observation, const Json& lane_state, std::string_view lane);

}
