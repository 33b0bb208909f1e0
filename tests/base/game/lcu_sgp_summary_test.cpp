/*
 * Checks normalize_sgp_game_summary, which turns a game record that keeps everything about a
 * player in one flat object into a detail with separate identities, participants and teams. The
 * result is optional: the first test covers the refusals, and the others call value() because they
 * count on a result. The two last tests read the same constant, one for its players and one for
 * its teams, so a change to that text concerns both.
 */
#include "base/game/lcu_sgp_summary.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(SgpSummary, LeavesWhatHasTheClientsShapeAndNeedsPlayers) {
    // Having both lists as keys is enough, even when they are null: the document comes back
    // unchanged, and the game nested under json isn't looked at.
    const Json client = parsed(R"({"participantIdentities":null,"participants":null,"json":{"participants":[{}]}})");
    EXPECT_EQ(normalize_sgp_game_summary(client), client);
    // An empty player list, a json that is a text and a document that is an array each give no
    // result, rather than a detail without players.
    for (const char* none : {R"({"json":{"participants":[]}})", R"({"json":"?"})", "[]"})
        EXPECT_EQ(normalize_sgp_game_summary(parsed(none)), std::nullopt) << none;
}

TEST(SgpSummary, TheGamesIdComesFromTheWrapperWhereItIsMissing) {
    // 0 and null count as missing, so the wrapper's text "7" is taken and becomes the number 7. An
    // id of the game's own stays as it stands: "5" remains a text and 5.5 isn't rounded.
    const std::pair<const char*, const char*> cases[] = {
        {"0", "7"}, {"null", "7"}, {R"("5")", R"("5")"}, {"5.5", "5.5"}};
    for (const auto& [own, expected] : cases) {
        Json document = parsed(R"({"json":{"participants":[{}],"queueId":420},"metadata":{"gameId":"7"}})");
        document.member("json").set("gameId", parsed(own));
        const Json detail = normalize_sgp_game_summary(document).value();
        EXPECT_EQ(detail["gameId"].to_text(), expected) << own;
        EXPECT_EQ(detail["queueId"], Json(420));
        // The source has no teams here, yet the detail still gets the key, with an empty array.
        EXPECT_EQ(detail["teams"], Json::array());
    }
}

const char* const summary = R"({"platformId":"EUW1","gameId":5,"participants":[
    {"participantId":"1","teamId":100,"championId":12.9,"summonerName":" Old ","riotIdTagline":null,"tagLine":"T",
     "profileIconId":3,"summoner1Id":4,"individualPosition":"UTILITY","teamPosition":"x","magicDamageTaken":1000,
     "playerScore0":9,"firstBloodKill":0,"perks":{"styles":[
        {"description":"subStyle","style":8100,"selections":[{"perk":1,"var1":10,"var2":20,"var3":30},{"perk":2}]},
        {"description":"PrimaryStyle","style":1,"selections":null},
        {"description":" primaryStyle ","style":8000,"selections":[{"perk":3}]}]}},
    {"participantId":2,"teamId":200,"riotIdGameName":"New","firstBloodKill":"yes"}
  ],"teams":[
    {"teamId":100,"win":"Win","bans":[1],"objectives":{"dragon":{"first":true,"kills":2},"horde":{"kills":"3"}}},
    {"teamId":200,"win":1.0}
  ]})";

TEST(SgpSummary, SplitsPlayersIntoIdentityAndStatistics) {
    const Json detail = normalize_sgp_game_summary(parsed(summary)).value();
    // The spaces around " Old " are cut, and it serves as the game name too because the first
    // player has no riotIdGameName. For the second it works the other way round. The null
    // riotIdTagline isn't replaced by the tagLine "T".
    EXPECT_EQ(detail["participantIdentities"], parsed(R"([
        {"participantId":1,"player":{"accountId":0,"currentAccountId":0,"currentPlatformId":"EUW1","gameName":"Old",
            "matchHistoryUri":"","platformId":"EUW1","profileIcon":3,"puuid":"","summonerId":null,"summonerName":"Old",
            "tagLine":""}},
        {"participantId":2,"player":{"accountId":0,"currentAccountId":0,"currentPlatformId":"EUW1","gameName":"New",
            "matchHistoryUri":"","platformId":"EUW1","profileIcon":null,"puuid":"","summonerId":null,
            "summonerName":"New","tagLine":""}}])"));

    // The statistics are copied before they are erased, so that the rest can be compared whole
    // while they are checked key by key.
    Json player = detail["participants"][0];
    const Json statistics = player["stats"];
    player.erase("stats");
    // The championId 12.9 is cut to 12, and the role comes from individualPosition, not from the
    // "x" in teamPosition.
    EXPECT_EQ(player, parsed(R"({"championId":12,"participantId":1,"teamId":100,"spell1Id":4,"spell2Id":null,
        "highestAchievedSeasonTier":"","timeline":{"participantId":1,"lane":"","role":"UTILITY",
            "creepsPerMinDeltas":{},"csDiffPerMinDeltas":{},"damageTakenDiffPerMinDeltas":{},
            "damageTakenPerMinDeltas":{},"goldPerMinDeltas":{},"xpDiffPerMinDeltas":{},"xpPerMinDeltas":{}}})"));

    // Perks are numbered through the styles in the order of the document, so the sub style's two
    // come first as perk0 and perk1, the null selections add none, and perk 3 becomes perk2.
    const std::pair<const char*, Json> expected[] = {
        {"playerScore0", 9},
        {"playerScore9", 0},
        {"causedEarlySurrender", false},
        {"totalScoreRank", 0},
        {"magicalDamageTaken", 1000},
        {"magicDamageTaken", 1000},
        {"participantId", "1"},
        {"perkPrimaryStyle", 8000},
        {"perkSubStyle", 8100},
        {"perk0", 1},
        {"perk0Var3", 30},
        {"perk1", 2},
        {"perk2", 3},
        {"perk2Var1", nullptr},
    };
    for (const auto& [key, value] : expected) {
        // A null is a valid expectation, as for perk2Var1, so the key's presence is checked apart
        // from its value.
        ASSERT_TRUE(statistics.contains(key)) << key;
        EXPECT_EQ(statistics[key], value) << key;
    }
    EXPECT_FALSE(statistics.contains("perk3"));
}

TEST(SgpSummary, PutsTheTeamsCountersSideBySide) {
    const Json detail = normalize_sgp_game_summary(parsed(summary)).value();
    // First blood is gathered from the players: "yes" of the second one gives it to team 200, and
    // 0 denies it to team 100. The text "3" becomes 3 horde kills, and the numeric win 1.0 doesn't
    // count as a win.
    EXPECT_EQ(detail["teams"], parsed(R"([
        {"teamId":100,"win":"Win","bans":[1],"baronKills":0,"dragonKills":2,"hordeKills":3,"inhibitorKills":0,
            "riftHeraldKills":0,"towerKills":0,"vilemawKills":0,"dominionVictoryScore":0,"firstBaron":false,
            "firstDargon":true,"firstInhibitor":false,"firstTower":false,"firstBlood":false},
        {"teamId":200,"win":"Fail","bans":[],"baronKills":0,"dragonKills":0,"hordeKills":0,"inhibitorKills":0,
            "riftHeraldKills":0,"towerKills":0,"vilemawKills":0,"dominionVictoryScore":0,"firstBaron":false,
            "firstDargon":false,"firstInhibitor":false,"firstTower":false,"firstBlood":true}])"));
}

}
}
