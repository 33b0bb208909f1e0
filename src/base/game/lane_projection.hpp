#pragma once
#include <optional>
#include <string_view>
#include "base/game/map_geometry.hpp"

// Where somebody is on his way along a lane
namespace tarnivel {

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

// The part of the way between the two bases' turrets in the middle lane, from the lower left; none beside it.
std::optional<double> mid_lane_progress(MapPoint point);

}
