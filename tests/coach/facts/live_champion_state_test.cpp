/*
 * Reads a lane's allies from JSON and checks that the lowest health and resource among them stand
 * for the lane.
 */
#include "coach/facts/live_champion_state.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(LiveChampionState, TheWorstOfALaneCounts) {
    const auto units = [](std::string_view allies) {
        return ally_lane_unit_state(Json::object({{"ally", parsed(allies)}}), "bot");
    };
    auto both = units(R"({"ADC": {"healthPct": 0.6, "dead": false, "champion": "Jinx", "resourcePct": 0.25},
                          "SUPPORT": {"healthPct": 0.5, "champion": "Nautilus", "manaPct": 0.9},
                          "TOP": {"healthPct": 0.1, "dead": true}})");
    // The lower of 0.6 and 0.5; the dead top laner belongs to another lane.
    EXPECT_EQ(both.health, 0.5);
    EXPECT_FALSE(both.health_ready());
    EXPECT_FALSE(both.resource_ready());
    EXPECT_EQ(both.any_dead, false);

    // Akali uses energy, so a missing resource does not hold her back.
    const auto energy = units(R"({"ADC": {"champion": "Akali", "healthPct": 1.2}})");
    EXPECT_TRUE(energy.resource_ready());
    EXPECT_FALSE(energy.health) << "more than a full bar";
    EXPECT_FALSE(units(R"({"ADC": {"champion": "Nobody"}})").resource);
}

}
}
