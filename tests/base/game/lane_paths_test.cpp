/*
 * Checks the table of lane buildings by its size, its two ends and one tower in the middle.
 */
#include "base/game/lane_paths.hpp"
#include <gtest/gtest.h>

namespace tarnivel {
namespace {

TEST(LanePaths, KnowsWhereBuildingsStand) {
    const auto structures = team_lane_structure_points();
    // Stops the test on a wrong size, before front and back are read.
    ASSERT_EQ(structures.size(), 28u);
    EXPECT_EQ(structures.front().at, (MapPoint{1169, 4287}));
    EXPECT_EQ(structures.front().tier, "base");
    EXPECT_EQ(structures.back().at, (MapPoint{13052, 12612}));
    for (const StructurePoint& each : structures) {
        if (each.team != "CHAOS" || each.lane != "MID" || each.tier != "outer") continue;
        EXPECT_EQ(each.at, (MapPoint{8955, 8510}));
    }
}

}
}
