#include "coach/facts/team_power.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(TeamPower, AddsUpWhatMakesAPlayerStrong) {
    const std::pair<const char*, double> cases[] = {
        {R"({"items":[{"itemID":1},{"itemID":0},{"itemID":2},{"itemID":3}],"level":9,
             "scores":{"kills":2,"deaths":1,"assists":5,"creepScore":87}})",
         6465},
        {R"({"scores":{"creep_score":10}})", 200},
        {R"({"scores":{"creepScore":null,"creep_score":10}})", 0},
        {"{}", 0},
    };
    for (const auto& [player, score] : cases) EXPECT_EQ(player_power_score(parsed(player)), score) << player;

    const Json match =
        parsed(R"({"allPlayers":[{"team":"ORDER","level":4},{"team":"ORDER","level":2},{"team":"CHAOS","level":3}]})");
    EXPECT_EQ(team_power_diff(match, parsed(R"({"team":"ORDER"})")), 750);
    EXPECT_EQ(team_power_diff(match, parsed(R"({"team":"CHAOS"})")), -750);
}

}
}
