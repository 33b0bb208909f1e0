/*
 * Sorts points into fountains and lanes by straight borders, and measures distances.
 * classify_lane_with_river() draws the lanes, classify_map_lane() takes the river's crossing out
 * of them, and lane_region_distance() samples that result into a grid to search for the nearest
 * point.
 */
#include "base/game/map_geometry.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include <vector>
#include "base/game/map_pits.hpp"

namespace tarnivel {

namespace {

constexpr double base_sum = 4500;  // x + y where a base ends
constexpr double band = 1800;      // half the width of the middle lane, and of the river
constexpr double grid_step = 150;

using LaneGrid = std::map<std::string_view, std::vector<MapPoint>>;

LaneGrid sampled_lanes() {
    LaneGrid grid;
    for (double x = 0; x <= map_extent; x += grid_step)
        for (double y = 0; y <= map_extent; y += grid_step)
            if (auto lane = classify_map_lane({x, y})) grid[*lane].push_back({x, y});
    return grid;
}

}

double distance(MapPoint a, MapPoint b) { return std::hypot(a.x - b.x, a.y - b.y); }

bool is_on_map(MapPoint point) {
    return point.x >= 0 && point.x <= map_extent && point.y >= 0 && point.y <= map_extent;
}

bool is_at_fountain(MapPoint point, std::string_view team) {
    constexpr double order_edge = 2600, chaos_edge = 12200;
    return team == "ORDER" ? point.x <= order_edge && point.y <= order_edge
                           : team == "CHAOS" && point.x >= chaos_edge && point.y >= chaos_edge;
}

std::optional<std::string_view> classify_lane_with_river(MapPoint point) {
    const auto [x, y] = point;
    const double sum = x + y;
    // The sum grows from the lower left corner to the upper right, so each base is cut off by a
    // diagonal: below 4500 and above 29640 - 4500 = 25140.
    if (!is_on_map(point) || sum < base_sum || sum > 2 * map_extent - base_sum) return {};
    if (is_in_pit(point, dragon_pit) || is_in_pit(point, baron_pit)) return {};
    // The order matters where strips overlap: {3500, 2100} fits both "mid" and "bot", and is
    // "mid".
    if (std::abs(x - y) < band && x >= 3500 && x < 11300) return "mid";
    if (x < 2200 || y > 12600) return "top";
    if (y < 2200 || x > 12600) return "bot";
    return {};
}

std::optional<std::string_view> classify_map_lane(MapPoint point) {
    const auto lane = classify_lane_with_river(point);
    // {7400, 7400} has the sum 14800, only 20 from the river's line, so it is no lane here.
    return lane == "mid" && std::abs(point.x + point.y - map_extent) < band ? std::nullopt : lane;
}

std::optional<double> lane_region_distance(std::string_view lane, MapPoint point) {
    if (!is_on_map(point)) return {};
    if (classify_map_lane(point) == lane) return 0;
    // Built at the first call and kept. The samples lie inside the lane, so a distance may come
    // out a little too long, but not too short.
    static const LaneGrid grid = sampled_lanes();
    const auto points = grid.find(lane);
    if (points == grid.end()) return {};
    const auto nearest =
        std::ranges::min_element(points->second, {}, [&](MapPoint each) { return distance(each, point); });
    return distance(*nearest, point);
}

}
