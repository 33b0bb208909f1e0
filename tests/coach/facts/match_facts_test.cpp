/*
 * Feeds small live matches to three readers: whether a recall is called for, what is known of each
 * laner, and who killed the great monsters. The inputs leave out or distort fields on purpose,
 * since what a reader makes of a missing value is much of what is checked. Some results are
 * compared as JSON text, so names, order and number format count as well.
 */
#include <gtest/gtest.h>
#include "coach/context/lane_assignment.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/facts/monster_kills.hpp"
#include "coach/facts/recall_opportunity.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(RecallOpportunity, NeedsAnExplicitReason) {
    using enum MatchRole;
    struct Case {
        MatchRole role;
        const char *player, *stats, *context;
        bool eligible;
    };
    // Yes may be a word such as "Ready", true or a number above zero, and may come from the
    // context instead of the player. An unknown role or a dead player rules a recall out. Zero
    // health means death only when the maximum is known: 0 of 600 refuses, 0 of 0 does not.
    // canReset is enough for a support but not for mid.
    const Case cases[] = {
        {support, R"({"needShop": "Ready"})", "{}", "{}", true},
        {mid, R"({"needShop": "no", "recallReady": 0})", "{}", "{}", false},
        {unknown, R"({"needShop": true})", "{}", "{}", false},
        {mid, R"({"needShop": true, "isDead": true})", "{}", "{}", false},
        {mid, R"({"needShop": true})", R"({"currentHealth": 0, "maxHealth": 600})", "{}", false},
        {mid, R"({"needShop": true})", R"({"currentHealth": 0, "maxHealth": 0})", "{}", true},
        {mid, R"({"canReset": true})", "{}", "{}", false},
        {support, R"({"canReset": true})", "{}", "{}", true},
        {mid, "{}", "{}", R"({"context": {"local_state": {"needShop": 2}}})", true},
    };
    for (const Case& c : cases) {
        // The riotId is added to the player of the case so that he is found as the active one.
        const LiveMatch match = live_match(Json::object(
            {{"activePlayer", Json::object({{"riotId", "Me#1"}, {"championStats", parsed(c.stats)}})},
             {"allPlayers", Json::array({changed(parsed(c.player), R"({"riotId": "Me#1", "team": "ORDER"})")})}}));
        const Json context = parsed(c.context);
        EXPECT_EQ(recall_local_state(c.role, match, context), c.eligible) << c.player;
        // Both functions must agree: there is an opportunity exactly when the local state allows
        // one.
        EXPECT_EQ(!evaluate_recall_opportunity(c.role, match, context).is_null(), c.eligible) << c.player;
    }
    // Health of 700 out of 500 is held to 1.0, and energy is not reported as mana, so manaRatio is
    // null although 1 of 2 is given.
    const LiveMatch energetic = live_match(R"({"activePlayer": {"needShop": true, "currentGold": 900,
        "championStats": {"resourceType": "ENERGY", "resourceValue": 1, "resourceMax": 2, "currentHealth": 700,
                          "maxHealth": 500}}})");
    EXPECT_EQ(
        evaluate_recall_opportunity(mid, energetic).to_text(),
        R"({"cause":"explicit","currentGold":900.0,"explicitShop":true,"explicitSupplyNeed":true,"healthRatio":1.0,"manaRatio":null})");
}

TEST(LiveChampionState, TellsTheShapeOfEveryLaner) {
    // Vi has no position and Ann no team, so neither appears at first. Garen's entry holds just
    // his champion, because nothing else is told of him.
    const Json snapshot = parsed(R"({"activePlayer": {"riotId": "Me#EUW"}, "allPlayers": [
        {"riotId": "Me#EUW", "championName": "Ahri", "team": "ORDER", "position": "MIDDLE", "level": 6, "isDead": false,
         "scores": {"creepScore": 40, "kills": 1}},
        {"riotId": "Foe#EUW", "championName": "Garen", "team": "CHAOS", "position": "TOP"},
        {"riotId": "Wolf#EUW", "championName": "Vi", "team": "CHAOS"},
        {"riotId": "Ann#EUW", "championName": "Jinx", "position": "BOTTOM"}]})");
    const Json state = build_live_champion_state(live_match(snapshot));
    EXPECT_EQ(
        state["ally"].to_text(),
        R"({"MID":{"alive":true,"champion":"Ahri","creepScore":40,"creep_score":40,"dead":false,"kills":1,"level":6}})");
    EXPECT_EQ(state["enemy"].to_text(), R"({"TOP":{"champion":"Garen"}})");
    // Without an active player there is no own side to sort by, and the whole state is null.
    EXPECT_TRUE(build_live_champion_state(live_match(changed(snapshot, R"({"activePlayer": null})"))).is_null());

    // A lane correction supplies the position that the match lacks, and Vi appears as the enemy
    // jungler.
    const Json lanes = parsed(R"({"laneCorrections": {"enemyLaneAssignments": {"JUNGLE": "Vi"}}})");
    const Json corrected = build_live_champion_state(read_match_with_lanes(snapshot, lanes));
    EXPECT_EQ(corrected["enemy"]["JUNGLE"]["champion"], Json("Vi"));
}

TEST(MonsterKills, CountsTheGreatMonsters) {
    // The dragons are listed from latest to earliest. "foe" is matched to "Foe" without regard to
    // case, and a minion's kill belongs to neither team.
    const LiveMatch match = live_match(R"({"activePlayer": {"summonerName": "Me"},
        "allPlayers": [{"summonerName": "Me", "team": "ORDER"}, {"riotIdGameName": "Foe", "team": "CHAOS"}],
        "events": {"Events": [
            {"EventName": "DragonKill", "EventTime": 400, "KillerName": "Me"},
            {"EventName": "DragonKill", "EventTime": 300, "KillerName": "foe"},
            {"EventName": "DragonKill", "EventTime": 200, "KillerName": "Minion_T1"},
            {"EventName": "HordeKill", "EventTime": 500}, {"EventName": "VoidgrubKill", "EventTime": 510},
            {"EventName": "ChampionKill", "EventTime": 520}]}})");
    const MonsterKills kills = monster_kills(match);
    // The time kept is that of the latest kill.
    EXPECT_EQ(kills.dragon, 400);
    EXPECT_EQ(kills.baron, std::nullopt);
    const ObjectiveCounters counters = kills.counters(match.own_team);
    // Three dragons died but only two are credited to a side, so the total may exceed the sum of
    // both.
    EXPECT_EQ(counters.dragon_kills, 3);
    EXPECT_EQ(counters.ally_dragon_kills, 1);
    EXPECT_EQ(counters.enemy_dragon_kills, 1);
    // HordeKill and VoidgrubKill count as the same kind, even with no killer named.
    EXPECT_EQ(counters.void_monster_kills, 2);
}

}
}
