/*
 * The signal sets the player beside his lane opponent, the enemy with the same position. The test
 * compares one complete signal and then takes away what it rests on. A missing opponent costs only
 * his part, while a missing level of the player costs the whole signal.
 */
#include "coach/facts/teaching_signal.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(TeachingSignal, TellsHowTheTwoLanersStand) {
    const Json snapshot = parsed(R"({"activePlayer": {"riotId": "Me#1"}, "allPlayers": [
        {"riotId": "Me#1", "team": "ORDER", "position": "MIDDLE", "level": 4, "isDead": true, "respawnTimer": 3.0,
         "runes": {"keystone": {"id": 8214}}, "summonerSpells": {
            "summonerSpellOne": {"rawDisplayName": "GeneratedTip_SummonerSpell_SummonerFlash_DisplayName"},
            "summonerSpellTwo": {"rawDisplayName": "GeneratedTip_SummonerSpell_SummonerDot_DisplayName"}}},
        {"riotId": "Foe#1", "team": "CHAOS", "position": "MIDDLE", "level": 5, "isDead": false,
         "runes": {"keystone": {"id": 8112}}, "summonerSpells": {"one": {"id": 4}, "two": {"id": 54}}}]})");
    // The player's spells are told by their raw names, Flash as 4 and Ignite as 14. The opponent's
    // stand under other keys and give null. He is alive and has no timer, which gives 0.
    EXPECT_EQ(build_mainline_teaching_signal(live_match(snapshot), 200),
              parsed(R"({"gameTime": 200.0, "level": 4, "dead": true, "respawnSeconds": 3.0, "selfKeystone": 8214,
                         "selfSummonerSpells": [4, 14], "opponentDead": false, "opponentRespawnSeconds": 0.0,
                         "opponentLevel": 5, "opponentKeystone": 8112, "opponentSummonerSpells": null})"));

    // Null and not false: without an opponent nobody is known to be alive.
    const Json alone = changed_at(snapshot, "/allPlayers/1/position", "TOP");
    EXPECT_TRUE(build_mainline_teaching_signal(live_match(alone), 200)["opponentDead"].is_null());
    const Json unknown = changed_at(snapshot, "/allPlayers/0/level", 0);
    EXPECT_TRUE(build_mainline_teaching_signal(live_match(unknown), 200).is_null());
}

}
}
