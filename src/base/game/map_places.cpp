/*
 * Names the place of a point as one team sees it, and finds the pit of an objective.
 * map_place_name() lets the first fitting test decide: pits, camps that reach into lanes, thirds
 * of lanes, the river, and last the jungle. Camps are stored for the lower left half alone; for
 * the other half either the camp or the point is mirrored. Strips between two parts get no name.
 */
#include "base/game/map_places.hpp"
#include <algorithm>
#include <cmath>
#include <span>
#include "base/game/map_pits.hpp"

namespace tarnivel {

namespace {

// The first name is for the team in whose half the camp lies, the second for its opponents. As the
// table holds the lower left half, "ours" there is what ORDER says; for a mirrored camp the two
// change places.
struct Camp {
    MapPoint at;  // in the lower left half; the other one is its mirror
    std::string_view ours, theirs;
};
constexpr Camp red_side[] = {{{7000, 5400}, "our_raptors", "their_raptors"},
                             {{7750, 4050}, "our_red_buff", "their_red_buff"},
                             {{8400, 2700}, "our_krugs", "their_krugs"}};
constexpr Camp blue_side[] = {{{3800, 6500}, "our_wolves", "their_wolves"},
                              {{3820, 7900}, "our_blue_buff", "their_blue_buff"},
                              {{2100, 8400}, "our_gromp", "their_gromp"}};

// Half a turn about the centre of the map: {7000, 5400} becomes {7820, 9420}.
MapPoint mirrored(MapPoint point) { return {map_extent - point.x, map_extent - point.y}; }

// These camps reach into what would count as a lane.
std::optional<std::string_view> camp_beside_lane(MapPoint point, bool is_order) {
    constexpr double reach = 650;
    const auto [x, y] = point;
    const Camp &gromp = blue_side[2], &raptors = red_side[0];
    auto is_at = [&](MapPoint camp) { return distance(point, camp) <= reach; };
    // The limit on x leaves the outer part of the lane to the lane, even within reach of the camp.
    // The mirrored test uses the same limit: 14820 - 1750 = 13070.
    if (x >= 1750 && is_at(gromp.at)) return is_order ? gromp.ours : gromp.theirs;
    if (x <= 13070 && is_at(mirrored(gromp.at))) return is_order ? gromp.theirs : gromp.ours;
    // The raptors stand at x - y = 1600, inside the 1800 that count as the middle lane. From 1150
    // on the camp wins, closer to the diagonal the lane does.
    if (x - y >= 1150 && is_at(raptors.at)) return is_order ? raptors.ours : raptors.theirs;
    if (y - x >= 1150 && is_at(mirrored(raptors.at))) return is_order ? raptors.theirs : raptors.ours;
    return {};
}

std::string_view lane_third(std::string_view lane, double across, bool is_order) {
    constexpr double middle = 1500;
    constexpr std::string_view names[3][3] = {{"our_top_lane", "top_lane", "their_top_lane"},
                                              {"our_mid_lane", "mid_lane", "their_mid_lane"},
                                              {"our_bot_lane", "bot_lane", "their_bot_lane"}};
    const int row = lane == "top" ? 0 : lane == "mid" ? 1 : 2;
    if (std::abs(across) <= middle) return names[row][1];
    // A negative distance means the lower left half, which is ORDER's. At -2000 ORDER gets index
    // 0, "our", and CHAOS index 2, "their".
    return names[row][(across < 0) == is_order ? 0 : 2];
}

std::string_view jungle_place(MapPoint point, bool is_order) {
    constexpr double camp_reach = 850;
    const bool is_lower_half = point.x + point.y < map_extent, is_ours = is_lower_half == is_order;
    // Mirroring turns the sides of the diagonal around, so the upper half asks the opposite
    // question. This way the mirrored point is compared with the camps of its own quadrant.
    const bool is_red = is_lower_half ? point.y <= point.x : point.y > point.x;
    const std::span<const Camp> camps = is_red ? red_side : blue_side;
    const MapPoint seen = is_lower_half ? point : mirrored(point);
    const auto nearest = std::ranges::min_element(camps, {}, [&](const Camp& camp) { return distance(camp.at, seen); });
    // Farther than 850 from the nearest camp, only the quadrant is named.
    if (distance(nearest->at, seen) <= camp_reach) return is_ours ? nearest->ours : nearest->theirs;
    if (is_red) return is_ours ? "our_red" : "their_red";
    return is_ours ? "our_blue" : "their_blue";
}

}

std::optional<std::string_view> map_place_name(MapPoint point, bool is_order) {
    constexpr double base_sum = 4500, river = 1000, river_middle = 1050, near_mid = 700, near_river = 1300;
    if (!std::isfinite(point.x) || !std::isfinite(point.y) || !is_on_map(point)) return {};
    if (is_in_pit(point, dragon_pit)) return "dragon";
    if (is_in_pit(point, baron_pit)) return "baron";
    // Has to come before the lanes, which would claim these points for themselves.
    if (const auto camp = camp_beside_lane(point, is_order)) return camp;

    const double sum = point.x + point.y;
    // Dividing by the root of two turns sums and differences into distances from the river's line
    // and from the map's other diagonal. {5000, 5000} gives across = -4820 / 1.414, about -3408,
    // and aside = 0.
    const double across = (sum - map_extent) / std::sqrt(2), aside = std::abs(point.y - point.x) / std::sqrt(2);
    if (const auto lane = classify_map_lane(point)) return lane_third(*lane, across, is_order);
    // classify_map_lane() finds no lane in the bases either, so without this line they would be
    // named as jungle.
    if (sum < base_sum || sum > 2 * map_extent - base_sum) return {};
    if (std::abs(across) <= river)
        return aside < river_middle ? std::nullopt
                                    : std::optional<std::string_view>(point.y > point.x ? "top_river" : "bot_river");
    // Leaves a strip unnamed beside the middle lane and one along the river, from 1000 to 1300
    // units off its line.
    if (aside < near_mid || std::abs(across) < near_river) return {};
    return jungle_place(point, is_order);
}

std::optional<MapPoint> objective_pit_position(std::string_view objective) {
    // Only the beginning has to fit, so a longer name such as "dragon_pit" is found as well.
    const auto begins_with = [&](std::string_view name) { return objective.starts_with(name); };
    if (begins_with("dragon") || begins_with("elder")) return dragon_pit;
    // This point is about 78 units from baron_pit, so map_place_name() calls it "baron".
    for (std::string_view name : {"baron", "herald", "voidgrubs", "grubs"})
        if (begins_with(name)) return MapPoint{4949, 10459};
    return {};
}

}
