/*
 * Assigns a death to a lane, first by the spot itself and then by the player's own lane. The
 * second way probes points around the spot and is closed to deaths in the dragon and baron pits.
 */
#include "base/game/lane_deaths.hpp"
#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include "base/core/text.hpp"
#include "base/game/map_places.hpp"

namespace tarnivel {

namespace {

// Whether the lane can be reached with a few steps in some direction
bool is_beside_lane(MapPoint point, std::string_view lane) {
    constexpr int directions = 16;
    constexpr std::array steps = {500.0, 1000.0};
    // The directions lie 22.5 degrees apart and each is tried at 500 and 1000 units, so at most 32
    // points are classified.
    for (int direction = 0; direction < directions; ++direction) {
        const double angle = 2 * std::numbers::pi * direction / directions;
        if (std::ranges::any_of(steps, [&](double step) {
                return classify_lane_with_river({point.x + step * std::cos(angle), point.y + step * std::sin(angle)}) ==
                       lane;
            }))
            return true;
    }
    return false;
}

}

std::optional<std::string_view> lane_of_death(MapPoint point, std::string_view own_lane) {
    if (const auto lane = classify_lane_with_river(point)) return lane;
    // Matters only when the point itself is in no lane: a death in a pit then gets none, however
    // near the own lane is.
    const bool is_in_pit = one_of(map_place_name(point, true).value_or(""), {"dragon", "baron"});
    return !own_lane.empty() && !is_in_pit && is_beside_lane(point, own_lane) ? std::optional(own_lane) : std::nullopt;
}

}
