#include "base/game/map_regions.hpp"
#include <cmath>
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel {

namespace {

constexpr std::string_view dragon = "小龙坑附近", baron = "大龙坑附近", upper_river = "上河道", lower_river = "下河道";
constexpr double band = 1800;  // half the width of the middle lane, and of the river

// Whether a point is on a team's side of the river
bool is_own_half(MapPoint point, std::string_view team) {
    return (point.x + point.y < map_extent) == (team == "ORDER");
}

std::string_view lane_of(MapPoint point) {
    const auto [x, y] = point;
    if (std::abs(x - y) < band && x >= 3500 && x < 11300) return "中路";
    if (x < 2200 || y > 12600) return "上路";
    return x > 12600 || y < 2200 ? "下路" : "";
}

}

std::string map_region_name(MapPoint point, std::string_view team) {
    constexpr double pit_radius = 1300;
    const std::string_view side = !is_side(team) ? "" : is_own_half(point, team) ? "我方" : "敌方";
    if (is_at_fountain(point, "ORDER") || is_at_fountain(point, "CHAOS")) return std::string(side) + "基地";
    if (distance(point, {9945, 4312}) < pit_radius) return std::string(dragon);
    if (distance(point, {5000, 10400}) < pit_radius) return std::string(baron);
    if (const std::string_view lane = lane_of(point); !lane.empty()) return std::string(lane);
    const bool is_upper = point.x < point.y;
    if (std::abs(point.x + point.y - map_extent) < band) return std::string(is_upper ? upper_river : lower_river);
    return std::string(side) + (is_upper ? "上半野区" : "下半野区");
}

bool is_river_region(std::string_view name) { return one_of(name, {dragon, baron, upper_river, lower_river}); }

}
