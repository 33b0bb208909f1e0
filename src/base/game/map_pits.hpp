/*
 * Holds the centres of the two pits and tests whether a point lies less than 1300 units from one.
 */
#pragma once
#include "base/game/map_geometry.hpp"

namespace tarnivel {

inline constexpr MapPoint dragon_pit{9945, 4312}, baron_pit{5000, 10400};

inline bool is_in_pit(MapPoint point, MapPoint pit) {
    constexpr double radius = 1300;
    return distance(point, pit) < radius;
}

}
