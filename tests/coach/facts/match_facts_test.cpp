#include <gtest/gtest.h>
#include "coach/facts/live_champion_state.hpp"
#include "coach/facts/live_roster_context.hpp"
#include "coach/facts/recall_opportunity.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(RecallOpportunity, NeedsAnExplicitReason) {
    struct Case {
        const char *role, *player, *context;
        bool eligible, has_record;
    };
    const Case cases[] = {
        {" support", R"({"needShop": "Ready"})", "{}", true, true},
        {"MID", R"({"needShop": "no", "recallReady": 0})", "{}", false, false},
        {"BOTTOM", R"({"needShop": true})", "{}", false, false},
        {"MID", R"({"needShop": true, "isDead": true})", "{}", false, false},
        {"MID", R"({"needShop": true, "isDead": "true"})", "{}", true, true},
        {"MID", R"({"needShop": true, "currentHealth": 0, "maxHealth": 600})", "{}", false, false},
        {"MID", R"({"needShop": true, "currentHealth": 0, "maxHealth": 0})", "{}", true, true},
        {"MID", R"({"canReset": true})", "{}", false, false},
        {"SUPPORT", R"({"canReset": true})", "{}", true, true},
        {"support", R"({"canReset": true})", "{}", true, false},
        {"MID", "{}", R"({"context": {"local_state": {"needShop": 2}}})", true, false},
    };
    for (const Case& c : cases) {
        const Json player = parsed(c.player), context = parsed(c.context);
        EXPECT_EQ(recall_local_state(c.role, {}, player, context), c.eligible) << c.role << c.player;
        EXPECT_EQ(!evaluate_recall_opportunity(c.role, {}, player, context).is_null(), c.has_record)
            << c.role << c.player;
    }
    EXPECT_EQ(
        evaluate_recall_opportunity(
            "MID",
            parsed(
                R"({"activePlayer": {"currentGold": 900, "championStats": {"resourceType": "ENERGY", "currentMana": 1, "maxMana": 2}}})"),
            parsed(R"({"needShop": true, "currentHealth": 700, "maxHealth": 500})"))
            .to_text(),
        R"({"cause":"explicit","currentGold":900.0,"explicitShop":true,"explicitSupplyNeed":true,"healthRatio":1.0,"manaRatio":null})");
}

TEST(LiveChampionState, TellsTheShapeOfEveryLaner) {
    const Json snapshot = parsed(R"({"allPlayers": [
        {"championName": "Ahri", "team": "ORDER", "position": "MIDDLE", "level": 6, "isDead": false, "scores": {"creepScore": 40, "kills": 1},
         "championStats": {"currentHealth": 1234, "maxHealth": 2000, "resourceValue": 500, "resourceMax": 400}},
        {"championName": "Garen", "team": "CHAOS", "position": "TOP", "currentHealth": 0, "maxHealth": 700, "resourceMax": 0},
        {"championName": "Vi", "team": "CHAOS"},
        {"championName": "Jinx", "position": "BOTTOM"}]})");
    const Json state = build_live_champion_state(snapshot, {}, parsed(R"({"team": "ORDER"})"));
    EXPECT_EQ(
        state["ally"].to_text(),
        R"({"MID":{"alive":true,"champion":"Ahri","creepScore":40,"creep_score":40,"dead":false,"healthPct":0.617,"kills":1,"level":6,"resourcePct":1.0}})");
    EXPECT_EQ(state["enemy"].to_text(), R"({"TOP":{"champion":"Garen","resourcePct":1.0}})");
    EXPECT_TRUE(build_live_champion_state(snapshot, {}, {}).is_null());

    const Json corrected = build_live_champion_state(
        snapshot, parsed(R"({"laneCorrections": {"enemyLaneAssignments": {"JUNGLE": "Vi"}}})"),
        parsed(R"({"team": "ORDER"})"));
    EXPECT_EQ(corrected["enemy"]["JUNGLE"]["champion"], Json("Vi"));
}

TEST(LiveRosterContext, CountsTheGreatMonsters) {
    const Json snapshot = parsed(R"({
        "allPlayers": [{"summonerName": "Me", "team": "ORDER"}, {"riotIdGameName": "Foe", "team": "CHAOS"}],
        "events": {"Events": [
            {"EventName": "DragonKill", "EventTime": 400, "KillerName": "Me"},
            {"EventName": "DragonKill", "EventTime": 300, "KillerName": "foe#EUW"},
            {"EventName": "DragonKill", "KillerName": "Minion_T1"},
            {"EventName": "HordeKill", "EventTime": 500}, {"EventName": "VoidgrubKill", "EventTime": 510},
            {"EventName": "ChampionKill", "EventTime": 520}]}})");
    const LiveRosterContext context = build_live_roster_context(snapshot, parsed(R"({"team": "ORDER"})"));
    EXPECT_EQ(context.dragons.count, 3u);
    EXPECT_EQ(context.dragons.last, 400);
    EXPECT_EQ(context.own_dragons, 1u);
    EXPECT_EQ(context.other_dragons, 1u);
    EXPECT_EQ(context.grubs.count, 2u);
    EXPECT_EQ(context.barons.last, std::nullopt);
}

}
}
