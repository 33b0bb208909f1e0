#pragma once
#include <optional>
#include <string_view>
#include "base/game/map_geometry.hpp"

namespace tarnivel {

// The lane that a death belongs to: the one that the player stood in, the crossing with the river included, or his own
// when he fled a few steps out of it. He may have none.
std::optional<std::string_view> lane_of_death(MapPoint point, std::string_view own_lane = {});

}
