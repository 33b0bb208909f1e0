/*
 * Checks how long a dead player needs to be back on his lane.
 */
#include "coach/reminders/conditions/rule_players.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(RulePlayers, TheDeadAreBackAfterRespawnAndWalk) {
    // Ten seconds of respawn plus a walk of 17 make 27 in the middle; the jungle adds 19, an
    // unknown role 22. Nobody gets a time unless he is known to be dead and his timer is known.
    const std::pair<LivePlayer, std::optional<double>> cases[] = {
        {{.role = MatchRole::mid, .dead = true, .respawns_in = 10}, 27},
        {{.role = MatchRole::jungle, .dead = true, .respawns_in = 0}, 19},
        {{.dead = true, .respawns_in = 10}, 32},
        {{.role = MatchRole::top, .dead = true}, {}},
        {{.role = MatchRole::top, .dead = false, .respawns_in = 10}, {}},
        {{.role = MatchRole::top, .respawns_in = 10}, {}}};
    for (const auto& [player, seconds] : cases) EXPECT_EQ(lane_return_seconds(player), seconds);
}

}
}
