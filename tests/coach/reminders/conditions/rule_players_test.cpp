#include "coach/reminders/conditions/rule_players.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(RulePlayers, ANameDenotesOnePlayerOrNone) {
    const Json roster = parsed(R"([{"summonerName":"Ann#EU1"},{"riotIdGameName":"Bob","riotIdTagLine":"X"},
        {"riotId":"Cat#1"},{"riotId":"cat#2"}])");
    const std::pair<const char*, int> cases[] = {{"ann", 0},  {"ANN#eu1", 0}, {"Ann#EU2", -1}, {"bob#x", 1},
                                                 {"Cat", -1}, {"cat#1", 2},   {" ", -1},       {" Bob", -1}};
    for (const auto& [name, index] : cases)
        EXPECT_EQ(find_player_by_name(name, roster.items()), index < 0 ? nullptr : &roster[index]) << name;
}

TEST(RulePlayers, TheDeadAreBackAfterRespawnAndWalk) {
    const std::pair<const char*, std::optional<double>> cases[] = {
        {R"({"team":"ORDER","position":"MIDDLE","isDead":true,"respawnTimer":10})", 27},
        {R"({"team":"ORDER","position":"JUNGLE","isDead":true,"respawnTimer":-3})", 19},
        {R"({"team":"ORDER","position":"","isDead":true,"respawnTimer":10})", 32},
        {R"({"team":"ORDER","isDead":true,"respawnTimer":10})", {}},
        {R"({"team":"ORDER","position":"TOP","isDead":true})", {}},
        {R"({"team":"ORDER","position":"TOP","isDead":false,"respawnTimer":10})", {}},
        {R"({"team":"ORDER","position":"TOP","isDead":true,"respawnTimer":10,"observed":{"isDead":false}})", {}}};
    for (const auto& [player, seconds] : cases)
        EXPECT_EQ(lane_return_seconds(parsed(player), {}, "ORDER"), seconds) << player;
}

}
}
