#include "coach/facts/teaching_signal.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(TeachingSignal, TellsHowTheTwoLanersStand) {
    const Json player = parsed(R"({"level": 4, "isDead": true, "respawnTimer": -3.0, "summonerSpells": {
        "summonerSpellOne": {"rawDisplayName": "GeneratedTip_SummonerSpell_SummonerFlash_DisplayName"},
        "summonerSpellTwo": {"rawDisplayName": "GeneratedTip_SummonerSpell_SummonerDot_DisplayName"}}})");
    const Json opponent = parsed(R"({"level": 5, "isDead": false, "runes": {"keystone": {"id": 8112}},
        "summonerSpells": {"one": {"id": 4}, "two": {"id": 54}}})");
    const Json snapshot = parsed(R"({"activePlayer": {"level": 9, "fullRunes": {"keystone": {"id": 8214}}}})");
    EXPECT_EQ(build_mainline_teaching_signal(snapshot, 200, player, &opponent),
              parsed(R"({"gameTime": 200.0, "level": 4, "dead": true, "respawnSeconds": 0.0, "selfKeystone": 8214,
                         "selfSummonerSpells": [4, 14], "opponentDead": false, "opponentRespawnSeconds": 0.0,
                         "opponentLevel": 5, "opponentKeystone": 8112, "opponentSummonerSpells": null})"));

    const Json alone = build_mainline_teaching_signal(snapshot, 200, Json::object(), nullptr);
    EXPECT_EQ(alone["level"], Json(9));
    EXPECT_TRUE(alone["opponentDead"].is_null());
    EXPECT_TRUE(build_mainline_teaching_signal({}, 200, Json::object(), nullptr).is_null());
}

}
}
