/*
 * Assigns a death to a lane from its place on the map and from the victim's own lane, or to no
 * lane at all.
 */
#include "base/game/lane_deaths.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(LaneDeaths, BelongToTheLaneInWhichThePlayerStood) {
    struct Case {
        const char* name;
        MapPoint point;
        std::string_view own_lane;
        std::optional<std::string_view> lane;
    };
    // The bush at (8500, 6000) counts as mid only for the mid player, whereas a point well inside
    // another lane counts for anybody.
    const Case cases[] = {
        {"between the waves in mid", {7410, 7410}, "mid", "mid"},
        {"he came to another lane", {13000, 2000}, "mid", "bot"},
        {"in the bush beside his lane", {8500, 6000}, "mid", "mid"},
        {"there, and he plays elsewhere", {8500, 6000}, "top", {}},
        {"at the river's mouth", {2900, 12000}, "top", "top"},
        {"in the dragon's pit", {10800, 4000}, "bot", {}},
        {"deep in the jungle", {8000, 3900}, "mid", {}},
        {"at home", {1500, 1500}, "mid", {}},
    };
    for (const Case& c : cases) EXPECT_EQ(lane_of_death(c.point, c.own_lane), c.lane) << c.name;
}

}
}
