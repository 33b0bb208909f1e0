/*
 * Checks by single points how the map is divided into lanes, with and without the river, and how
 * far a point lies from a lane. The answers are empty off the map.
 */
#include "base/game/map_geometry.hpp"
#include <gtest/gtest.h>
#include <limits>

namespace tarnivel {
namespace {

TEST(MapGeometry, TellsTheLaneOfAPoint) {
    struct Case {
        MapPoint point;
        std::optional<std::string_view> lane;
    };
    const Case cases[] = {
        {{7410, 7410}, {}},     {{5000, 4500}, "mid"},
        {{3600, 2000}, "mid"},  {{1000, 8000}, "top"},
        {{6000, 13000}, "top"}, {{13000, 2000}, "bot"},
        {{8000, 1000}, "bot"},  {{100, 100}, {}},
        {{14700, 14700}, {}},   {{9945, 4312}, {}},
        {{5600, 10900}, {}},    {{-1, 5000}, {}},
        {{14821, 5000}, {}},    {{std::numeric_limits<double>::quiet_NaN(), 5000}, {}},
    };
    for (const Case& c : cases) EXPECT_EQ(classify_map_lane(c.point), c.lane) << c.point.x << "," << c.point.y;
    // The same centre point has no lane above: the river counts only here.
    EXPECT_EQ(classify_lane_with_river({7410, 7410}), "mid");
    EXPECT_EQ(classify_lane_with_river({9945, 4312}), std::nullopt);
}

TEST(MapGeometry, MeasuresTheWayToALane) {
    EXPECT_EQ(lane_region_distance("bot", {13001, 2003}), 0);
    EXPECT_EQ(lane_region_distance("top", {14821, 5000}), std::nullopt);
    // The way is about 900 units, with a tolerance of 1.
    EXPECT_NEAR(*lane_region_distance("top", {3000, 8100}), 3000 - 2100, 1);
}

}
}
