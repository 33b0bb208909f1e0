/*
 * Checks the summary of the game after the laning phase: towers, leads, mode, the next great
 * monster and a short fingerprint. Each test makes a snapshot of two players a side, in which the
 * level, scores or events are varied, and has the state built for a game time. With nothing varied
 * both sides are equal, so a difference in the result comes from the variation. Where the player's
 * own team can't be found, there is no state at all.
 */
#include "coach/quests/live_game_state.hpp"
#include <gmock/gmock.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

// The text of "own" becomes further fields of the first player. It follows a comma, so it must
// hold at least one field and no comma at its end. The arguments of fmt stand in the order of the
// placeholders, own before events, the reverse of the parameters.
Json match(std::string_view events = "[]", std::string_view own = R"("level": 9)") {
    return parsed(fmt::format(
        R"({{"activePlayer": {{"riotId": "Tester#EUW"}}, "allPlayers": [
            {{"summonerName": "Tester#EUW", "riotId": "Tester#EUW", "team": "ORDER", "position": "MIDDLE", {}}},
            {{"summonerName": "Ann#EUW", "riotId": "Ann#EUW", "team": "CHAOS", "position": "JUNGLE", "level": 9}},
            {{"summonerName": "Bea", "team": "ORDER", "position": "JUNGLE", "level": 9}},
            {{"summonerName": "Cid", "team": "CHAOS", "position": "MIDDLE", "level": 9}}],
            "events": {{"Events": {}}}}})",
        own, events));
}
Json state_of(const Json& snapshot, double game_time = 700) {
    return build_post_laning_live_game_state(live_match(snapshot), game_time);
}

TEST(LiveGameState, TowersCountForTheSideThatDidNotOwnThem) {
    struct Case {
        const char *name, *event;
        int tower_diff, enemy_top_left;
    };
    // The owner is read from the tower's name in either form, and the other side gets the credit
    // even when a minion did it. If the name tells nothing, the killer's team decides, and a
    // killer who is no player leaves the difference at 0. A tower in the base counts in the
    // difference but not among the three of its lane.
    const Case cases[] = {
        {"a minion takes one", R"({"TurretKilled": "Turret_TChaos_L2_P3_2521511112_0",
                                   "KillerName": "Minion_T100L2S29N0178"})",
         1, 2},
        {"the events know players without their tag", R"({"TurretKilled": "Turret_T2_L_03_A", "KillerName": "Tester"})",
         1, 2},
        {"an own one", R"({"TurretKilled": "Turret_TOrder_L2_P3_1_0", "KillerName": "Ann"})", -1, 3},
        {"in the base", R"({"TurretKilled": "Turret_TChaos_L1_P4_1_0", "KillerName": "Tester"})", 1, 3},
        {"of an unknown name", R"({"TurretKilled": "Turret_X", "KillerName": "Ann"})", -1, 3},
        {"of an unknown name, by nobody known", R"({"TurretKilled": "Turret_X", "KillerName": "Minion"})", 0, 3},
    };
    for (const Case& c : cases) {
        Json event = parsed(c.event);
        // What the cases have in common is added here; 650 lies before the default game time of
        // 700.
        event.set("EventName", "TurretKilled");
        event.set("EventTime", 650.0);
        const Json state = state_of(match(Json::array({event}).to_text()));
        EXPECT_EQ(state["towerDiff"], Json(c.tower_diff)) << c.name;
        const Json& enemy = state["towerState"]["enemy"];
        EXPECT_EQ(enemy["topRemaining"], Json(c.enemy_top_left)) << c.name;
        EXPECT_EQ(enemy["topOuterAlive"], Json(c.enemy_top_left == 3)) << c.name;
        EXPECT_EQ(state["towerState"]["ally"]["top_destroyed"], Json(std::string_view(c.name) == "an own one" ? 1 : 0));
    }
}

TEST(LiveGameState, TheLeadDecidesTheMode) {
    struct Case {
        const char *name, *own, *mode;
    };
    // In the last case the running respawn timer outweighs "isDead": false.
    const Case cases[] = {
        {"even", R"("level": 9)", "even_objective_setup"},
        {"ahead", R"("level": 9, "scores": {"kills": 9, "creepScore": 150})", "lead_conversion"},
        {"behind, and dead by the timer", R"("level": 4, "isDead": false, "respawnTimer": 12.5)", "behind_crossmap"},
    };
    for (const Case& c : cases) EXPECT_EQ(state_of(match("[]", c.own))["mode"], Json(c.mode)) << c.name;
    // One living ally against two enemies.
    EXPECT_EQ(state_of(match("[]", R"("level": 9, "respawnTimer": 12.5)"))["aliveDiff"], Json(-1));
    // Level 10 against Cid's 9 in mid; the junglers are both at 9.
    const Json state = state_of(match("[]", R"("level": 10)"));
    EXPECT_EQ(state["perLane"]["mid"]["levelDiff"], Json(1.0));
    EXPECT_EQ(state["perLane"]["mid"]["proxy_diff"], Json(250));
    EXPECT_EQ(state["jungleLevelDiff"], Json(0.0));
}

TEST(LiveGameState, TellsTheNextGreatMonster) {
    struct Case {
        const char* name;
        const char* events;
        double game_time;
        const char* next;  // type, seconds, payoff
    };
    // The first dragon comes at 300 and the next 300 seconds after a kill: 600 + 300 - 700 leaves
    // 200. A kill without a time is passed over, so the first dragon still waits at 700. After two
    // kills by one side the next is a soul point. When both monsters are there the baron comes
    // first, unless it has just died, as at 1250.
    const Case cases[] = {
        {"before the first dragon", "[]", 200, R"(["dragon", 100, "normal"])"},
        {"the dragon comes back", R"([{"EventName": "DragonKill", "EventTime": 600, "KillerName": "Ann"}])", 700,
         R"(["dragon", 200, "normal"])"},
        {"a kill without a time is none", R"([{"EventName": "DragonKill"}])", 700, R"(["dragon", 0, "normal"])"},
        {"two dragons ahead", R"([{"EventName": "DragonKill", "EventTime": 400, "KillerName": "Ann"},
                                  {"EventName": "DragonKill", "EventTime": 800, "KillerName": "Ann"}])",
         900, R"(["dragon", 200, "soul_point"])"},
        {"both are there", "[]", 1300, R"(["baron", 0, "baron"])"},
        {"the baron has just died", R"([{"EventName": "BaronKill", "EventTime": 1250, "KillerName": "Ann"}])", 1300,
         R"(["dragon", 0, "normal"])"},
    };
    for (const Case& c : cases) {
        const Json state = state_of(match(c.events), c.game_time);
        const Json& next = state["nextObjective"];
        EXPECT_EQ(Json::array({next["type"], next["etaSec"], next["payoff"]}), parsed(c.next)) << c.name;
    }
}

TEST(LiveGameState, HasAFingerprintOfTheCoarseSituation) {
    EXPECT_EQ(state_of(match())["fingerprint"],
              Json("even_objective_setup|tower_even|dragon_even|objective_dragon|eta_now"));
    // At 100 seconds the dragon is 200 away, while at 700 it is already there.
    EXPECT_EQ(state_of(match(), 100)["fingerprint"],
              Json("even_objective_setup|tower_even|dragon_even|objective_dragon|eta_far"));
    EXPECT_TRUE(state_of(changed(match(), R"({"activePlayer": null})")).is_null()) << "no team";
    EXPECT_TRUE(state_of(Json::object()).is_null());
}

}
}
