/*
 * Checks how points on the map become distances along a lane and how far it is from there to the
 * enemy's outer turret. Distances run along the lane's path from ORDER's base for both teams, so
 * CHAOS has its base at the far end.
 */
#include "coach/lanes/travel.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(Travel, MeasuresAlongTheLanes) {
    EXPECT_NEAR(project_onto_lane_path("mid", {14287, 14383})->along, 19737, 0.5);
    EXPECT_NEAR(project_onto_lane_path("top", {981, 10441})->along, 9972.4, 0.05);
    // A point past the end is held to the end: along is the lane's full length, and off is the
    // straight way to the last point (14287, 14383), 533 one way and 437 the other.
    const auto beyond = project_onto_lane_path("bot", {14820, 14820});
    EXPECT_NEAR(beyond->along, 26187.1, 0.1);
    EXPECT_NEAR(beyond->off, std::hypot(533, 437), 1e-6);
    EXPECT_FALSE(project_onto_lane_path("river", {0, 0}));
}

TEST(Travel, CountsTheWayToTheEnemysTurret) {
    using enum TravelOrigin::Kind;
    EXPECT_NEAR(distance_to_enemy_outer("mid", "ORDER", {fountain}), 11713.9, 0.1);
    EXPECT_NEAR(distance_to_enemy_outer("bot", "ORDER", {on_lane}), 3072.8, 0.1);
    // A measured origin is first put on the path, here at 11713.9. The enemy turret stands at
    // 7954.3, so 3759.6 remain.
    EXPECT_NEAR(distance_to_enemy_outer("mid", "CHAOS", {measured, {8955, 8510}}), 11713.9 - 7954.3, 0.1);
    const LaneLandmarks marks = lane_landmarks("mid", "CHAOS");
    EXPECT_NEAR(marks.base, 19737, 0.5);
    EXPECT_NEAR(marks.own_outer, 11713.9, 0.1);
}

TEST(Travel, APointBelongsToTheNearestLane) {
    EXPECT_EQ(nearest_lane_projection({554, 581})->lane, "top") << "all begin there";
    EXPECT_EQ(nearest_lane_projection({7000, 7000})->lane, "mid");
    EXPECT_EQ(nearest_lane_projection({13500, 1400})->lane, "bot");
    // A point too far from all the lanes belongs to none, rather than to the least distant.
    EXPECT_FALSE(nearest_lane_projection({4000, 10000}));
}

}
}
