/*
 * Strength is one number per player, and these tests check it alone and then as the difference of
 * two teams. The side comes from activePlayer, so the same players are read once as A and once as
 * C.
 */
#include "coach/facts/team_power.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(TeamPower, AddsUpWhatMakesAPlayerStrong) {
    // The numbers have to fit exactly. A score that is missing or null adds nothing and doesn't
    // spoil the rest.
    const std::pair<const char*, double> cases[] = {
        {R"({"items":[{"itemID":1},{"itemID":0},{"itemID":2},{"itemID":3}],"level":9,
             "scores":{"kills":2,"deaths":1,"assists":5,"creepScore":87}})",
         6465},
        {R"({"scores":{"creepScore":null}})", 0},
        {"{}", 0},
    };
    for (const auto& [player, score] : cases) {
        const LiveMatch match = live_match(Json::object({{"allPlayers", Json::array({parsed(player)})}}));
        EXPECT_EQ(player_power_score(match.players[0]), score) << player;
    }
}

TEST(TeamPower, IsSeenFromThePlayersSide) {
    const Json players = parsed(R"([{"riotId":"A#1","team":"ORDER","level":4},{"riotId":"B#1","team":"ORDER","level":2},
                                    {"riotId":"C#1","team":"CHAOS","level":3,"isDead":true}])");
    const auto match_of = [&](const char* player) {
        return live_match(
            Json::object({{"activePlayer", Json::object({{"riotId", player}})}, {"allPlayers", players}}));
    };
    // Levels are all that differs here, 4 + 2 against 3. From the other side only the sign
    // changes.
    EXPECT_EQ(team_power_diff(match_of("A#1")), 750);
    EXPECT_EQ(team_power_diff(match_of("C#1")), -750);
    EXPECT_EQ(count_living_players(match_of("A#1")).own, 2);
    // C is dead and doesn't count. A and B have no isDead and count as living.
    EXPECT_EQ(count_living_players(match_of("A#1")).enemy, 0);
    EXPECT_EQ(count_living_players(match_of("C#1")).enemy, 2);
}

}
}
