#pragma once
#include <span>
#include <string_view>
#include "base/game/map_geometry.hpp"

// The lanes as ways from one base to the other, and the buildings that stand on them.
namespace tarnivel {

MapPoint team_fountain(std::string_view team);

// From the lower left to the upper right, with "top", "mid" or "bot"; empty for anything else
std::span<const MapPoint> lane_path(std::string_view lane);

struct StructurePoint {
    MapPoint at;
    std::string_view team, lane, tier;  // "ORDER", "MID", "outer"; also "inner", "base", "inhib" and "nexus"
};
// Both teams' turrets and inhibitors. The two turrets at a nexus count as "MID".
std::span<const StructurePoint> team_lane_structure_points();

}
