#pragma once
#include <optional>
#include <string_view>
#include "base/game/map_geometry.hpp"

// Where somebody is on his way along a lane.
namespace tarnivel::coach {

struct LaneProjection {
    double along = 0;  // the way from the path's beginning to its nearest point
    double off = 0;    // from there to the point itself
};
std::optional<LaneProjection> project_onto_lane_path(std::string_view lane, MapPoint point);

// The lane whose path runs nearest to a point; none when all are further away than anybody in a lane would be.
struct NearLane {
    std::string_view lane;
    LaneProjection at;
};
std::optional<NearLane> nearest_lane_projection(MapPoint point);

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
