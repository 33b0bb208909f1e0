#pragma once
#include <optional>
#include <span>
#include <string_view>
#include "base/game/map_geometry.hpp"

// The lanes as ways from one base to the other, and the buildings that stand on them. The paths begin at the lower
// left.
namespace tarnivel::coach {

struct StructurePoint {
    MapPoint at;
    std::string_view team, lane, tier;  // "ORDER", "MID", "outer"; also "inner", "base", "inhib" and "nexus"
};
// Both teams' turrets and inhibitors. The two turrets at a nexus count as "MID".
std::span<const StructurePoint> team_lane_structure_points();

struct LaneProjection {
    double along = 0;  // the way from the path's beginning to its nearest point
    double off = 0;    // from there to the point itself
};
std::optional<LaneProjection> project_onto_lane_path(std::string_view lane, MapPoint point);

MapPoint team_fountain(std::string_view team);

}
