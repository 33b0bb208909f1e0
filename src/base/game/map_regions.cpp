/*
 * Names the region of a point in Chinese and puts such names into English. map_region_name() takes
 * the first test that fits, from fountains and pits over lanes and river to the jungle, which gets
 * whatever is left. Only bases and jungle carry a word for the side, and english_region_name()
 * splits names at that same place.
 */
#include "base/game/map_regions.hpp"
#include <cmath>
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/map_pits.hpp"

namespace tarnivel {

namespace {

constexpr std::string_view dragon = "小龙坑附近", baron = "大龙坑附近", upper_river = "上河道", lower_river = "下河道";
constexpr double band = 1800;  // half the width of the middle lane, and of the river

// Whether a point is on a team's side of the river
bool is_own_half(MapPoint point, std::string_view team) {
    // For CHAOS both comparisons are false in its own half, and so equal. Any other name would
    // count as CHAOS here, so is_side() has to be asked first.
    return (point.x + point.y < map_extent) == (team == "ORDER");
}

// Leaves out the checks for map and bases that classify_lane_with_river() makes, so a point
// between fountain and lane still gets the lane's name. Empty when no lane fits.
std::string_view lane_of(MapPoint point) {
    const auto [x, y] = point;
    if (std::abs(x - y) < band && x >= 3500 && x < 11300) return "中路";
    if (x < 2200 || y > 12600) return "上路";
    return x > 12600 || y < 2200 ? "下路" : "";
}

}

std::string map_region_name(MapPoint point, std::string_view team) {
    const std::string_view side = !is_side(team) ? "" : is_own_half(point, team) ? "我方" : "敌方";
    // Both fountains lie within the lanes' borders: {1000, 1000} has x < 2200 and would otherwise
    // be the top lane.
    if (is_at_fountain(point, "ORDER") || is_at_fountain(point, "CHAOS")) return std::string(side) + "基地";
    // The pits have to come before the river, whose band holds their centres: the dragon's has the
    // sum 14257, only 563 below 14820.
    if (is_in_pit(point, dragon_pit)) return std::string(dragon);
    if (is_in_pit(point, baron_pit)) return std::string(baron);
    if (const std::string_view lane = lane_of(point); !lane.empty()) return std::string(lane);
    const bool is_upper = point.x < point.y;
    if (std::abs(point.x + point.y - map_extent) < band) return std::string(is_upper ? upper_river : lower_river);
    return std::string(side) + (is_upper ? "上半野区" : "下半野区");
}

std::string english_region_name(std::string_view name) {
    constexpr std::pair<std::string_view, std::string_view> places[] = {
        {dragon, "the dragon's pit"},     {baron, "Baron's pit"},
        {"上路", "the top lane"},         {"中路", "the mid lane"},
        {"下路", "the bottom lane"},      {upper_river, "the upper river"},
        {lower_river, "the lower river"}, {"上半野区", "upper jungle"},
        {"下半野区", "lower jungle"},     {"基地", "base"},
    };
    // The empty side must stay last, because each name begins with it. It catches names without a
    // side.
    constexpr std::pair<std::string_view, std::string_view> sides[] = {
        {"我方", "your "}, {"敌方", "the enemy's "}, {"", "the "}};
    for (const auto& [side, whose] : sides) {
        if (!name.starts_with(side)) continue;
        // "敌方上半野区" leaves "上半野区", which becomes "the enemy's upper jungle". Places that bring
        // their own article, and Baron's pit, are returned without the side.
        for (const auto& [place, english] : places)
            if (name.substr(side.size()) == place)
                return english.starts_with("the ") || english.starts_with("Baron")
                           ? std::string(english)
                           : std::string(whose) + std::string(english);
    }
    return std::string(name);
}

bool is_river_region(std::string_view name) { return one_of(name, {dragon, baron, upper_river, lower_river}); }

}
