#pragma once
#include <optional>
#include <string_view>

// Points on the map of the usual match, in the game's own units. Both axes begin at the lower left.
namespace tarnivel {

inline constexpr double map_extent = 14820;

struct MapPoint {
    double x = 0, y = 0;
    bool operator==(const MapPoint&) const = default;
};
double distance(MapPoint a, MapPoint b);
bool is_on_map(MapPoint point);
bool is_at_fountain(MapPoint point, std::string_view team);  // in the corner of the map where the team shops

// The lane that a point lies in: "top", "mid" or "bot". None for the river, the jungle and the bases.
std::optional<std::string_view> classify_map_lane(MapPoint point);
// The same, and where the river crosses the middle lane counts as "mid": for who stands there, not for who fights
// there.
std::optional<std::string_view> classify_lane_with_river(MapPoint point);
// How far it is to the lane; 0 inside it.
std::optional<double> lane_region_distance(std::string_view lane, MapPoint point);

}
