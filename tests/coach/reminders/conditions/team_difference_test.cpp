/*
 * Numbers ten players by level from 1 to 10 and checks the difference team_diff_value finds for
 * the one in the middle: against the opponent in the lane, with weights, for whole teams, and for
 * a metric nobody has.
 */
#include "coach/reminders/conditions/team_difference.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(TeamDifference, ComparesLanesPlayersAndTeams) {
    Json players = Json::array();
    int level = 0;
    // A braced list is evaluated from left to right, so riotId still sees the level before
    // ++level: ORDER gets levels 1 to 5 with a riotId, CHAOS 6 to 10 with a summonerName alone.
    for (const char* team : {"ORDER", "CHAOS"})
        for (const char* position : {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"})
            players.push(Json::object({{"riotId", level < 5 ? fmt::format("{}{}#1", team, position) : ""},
                                       {"summonerName", fmt::format("{}{}", team, position)},
                                       {"team", team},
                                       {"position", position},
                                       {"level", ++level}}));
    const Json snapshot =
        Json::object({{"activePlayer", Json::object({{"riotId", "ORDERMIDDLE#1"}})}, {"allPlayers", players}});
    const LiveMatch match = read_live_match(snapshot);
    auto difference = [&](std::string_view condition) {
        const auto found = team_diff_value(parse_json(condition).value(), match, MatchRole::mid);
        return found ? std::optional(found->value) : std::nullopt;
    };
    EXPECT_EQ(difference(R"({"metric": "level"})"), 3 - 8) << "the lane's opponent";
    // Top's level 1 counts twice, and the enemy side, left out, stays the lane's opponent with 8.
    EXPECT_EQ(difference(R"({"metric": "level", "my": [{"position": "TOP", "weight": 2}]})"), 2 - 8);
    EXPECT_EQ(difference(R"({"metric": "level", "my": [{"position": "team", "weight": 1}],
                             "enemy": [{"position": "team", "weight": 1}]})"),
              15 - 40);
    // No player carries this figure, and that must give no value instead of 0.
    EXPECT_EQ(difference(R"({"metric": "cs"})"), std::nullopt);
}

}
}
