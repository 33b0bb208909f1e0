#pragma once
#include <optional>
#include <string_view>
#include "base/game/lane_projection.hpp"

// Where somebody is on his way along a lane.
namespace tarnivel::coach {

// A lane as one team walks it: places along the path
struct LaneLandmarks {
    double base = 0, own_outer = 0, enemy_outer = 0;
};
LaneLandmarks lane_landmarks(std::string_view lane, std::string_view team);

// The way to the enemy's outer turret
struct TravelOrigin {
    enum class Kind { measured, fountain, on_lane } kind = Kind::on_lane;
    MapPoint at;  // when it was measured
};
double distance_to_enemy_outer(std::string_view lane, std::string_view team, const TravelOrigin& origin);

}
