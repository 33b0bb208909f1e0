/*
 * Checks the context from which a quest plan is requested, the key that tells requests apart, and
 * the reading of the plan that comes back. The fixture's build() reads its members anew at each
 * call, so a test changes one of them and builds again to see its effect. The key stays the same
 * during the laning phase while levels and scores move, and follows them afterwards. A plan is
 * allowed for a coach plan with content or for fully known lanes.
 */
#include "coach/quests/plan_context.hpp"
#include <gmock/gmock.h>
#include "coach/quests/quest_plan.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

struct PlanContext : testing::Test {
    Json snapshot = parsed(R"({"gameData": {"gameId": 12}})");
    Json client = Json::object(), coach_plan, profile, signals;
    std::optional<std::int64_t> game_id;
    Json build(std::string_view phase = early_plan) {
        return build_quest_plan_context({.tick = {read_live_match(snapshot), client, MatchRole::mid, 700, 1000, ""},
                                         .phase = phase,
                                         .coach_plan = coach_plan,
                                         .coach_session_profile = profile,
                                         .difficulty = "hard",
                                         .runtime_signals = signals,
                                         .game_id = game_id});
    }
};

TEST_F(PlanContext, NamesTheGameByWhoeverKnowsIt) {
    EXPECT_EQ(build()["gameId"], Json("12"));
    // 0 isn't taken as an id, so the snapshot's 12 still stands; the 7 below goes before it.
    game_id = 0;
    EXPECT_EQ(build()["gameId"], Json("12"));
    game_id = 7;
    EXPECT_EQ(build()["game_id"], Json("7"));
    game_id = {};
    snapshot = Json::object();
    // Trimmed and with its case ignored this is "unknown", which counts as no id.
    client = parsed(R"({"matchContext": {"match": {"gameId": " Unknown "}}})");
    EXPECT_EQ(build()["gameId"], Json("runtime_game"));
    EXPECT_EQ(build()["runtimeLineupSource"], Json("lcu_snapshot"));
    EXPECT_EQ(build()["settings"]["questDifficulty"], Json("hard"));
}

TEST_F(PlanContext, CarriesTheLiveStateWithItsSignalsAndTheModeOfThePlan) {
    signals = build_post_laning_signals(Json(), Json::object({{"lane", "top"}}), Json());
    // Signals alone make no live state; it needs the player's team.
    EXPECT_TRUE(build()["liveGameState"].is_null()) << "nobody is there";
    snapshot = parsed(R"({"activePlayer": {"riotId": "Me#1"}, "allPlayers": [{"riotId": "Me#1", "team": "ORDER"}]})");
    Json context = build();
    EXPECT_EQ(context["live_game_state"]["jungleLiveState"]["lane"], Json("top"));
    EXPECT_FALSE(context["live_game_state"].contains("enemyJungleTracking"));

    // Changes the context in place. The mode comes from the situation, not from the "x" beside it.
    carry_over_post_laning_mode(
        context,
        parsed(R"({"evidence": {"postLaningMode": "x", "postLaningSituation": {"mode": "lead_conversion"}}})"));
    EXPECT_EQ(context["liveGameState"]["previous_mode"], Json("lead_conversion"));
}

TEST_F(PlanContext, ItsKeyFollowsTheSituationOnlyAfterTheLaningPhase) {
    snapshot = parsed(R"({"activePlayer": {"riotId": "Me#1"}, "allPlayers": [{"riotId": "Me#1", "team": "ORDER"}]})");
    // Both keys are taken before the snapshot changes, to be compared with those built after it.
    const std::string early = quest_request_key(build()), late = quest_request_key(build(post_laning_plan));
    snapshot.member("allPlayers").item(0).set("level", 18);
    snapshot.member("allPlayers").item(0).set("scores", Json::object({{"kills", 20}}));
    EXPECT_EQ(quest_request_key(build()), early);
    EXPECT_NE(quest_request_key(build(post_laning_plan)), late);
    // A lane candidate matrix in the profile changes the key even in the laning phase.
    profile = parsed(R"({"m": {"schemaVersion": "jungle_lane_candidate_matrix_v1"}})");
    EXPECT_NE(quest_request_key(build()), early);
}

TEST_F(PlanContext, APlanNeedsACoachPlanOrAllLanes) {
    EXPECT_FALSE(allows_quest_plan(build()));
    coach_plan = Json::object({{"focus", "mid"}});
    EXPECT_TRUE(allows_quest_plan(build()));
    // An empty plan counts as none, so that the lanes alone decide from here on.
    coach_plan = Json::object();
    const Json lanes = parsed(R"({"TOP": "Ornn", "JUNGLE": "Vi", "MID": "Ahri", "ADC": "Jinx", "SUPPORT": "Lulu"})");
    client = Json::object({{"myLaneAssignments", lanes}, {"enemyLaneAssignments", lanes}});
    EXPECT_TRUE(allows_quest_plan(build()));
    // One missing lane out of the ten is enough to refuse.
    client.member("myLaneAssignments").erase("SUPPORT");
    EXPECT_FALSE(allows_quest_plan(build()));
}

TEST(QuestPlan, IsReadInBothSpellings) {
    EXPECT_TRUE(is_usable_quest_plan(parsed(R"({"schema_version": "quest_plan_v1", "tasks_by_id": {"a": {}}})")));
    // In the first, the wrong value under the camel case name hides the right one under the other
    // spelling.
    for (const char* unusable :
         {R"({"schemaVersion": 1, "schema_version": "quest_plan_v1", "tasksById": {"a": {}}})",
          R"({"schemaVersion": "quest_plan_v1", "tasksById": {}})",
          R"({"schemaVersion": "quest_plan_v1", "tasksById": {"a": {}}, "unavailable": {"reason": "x"}})"})
        EXPECT_FALSE(is_usable_quest_plan(parsed(unusable))) << unusable;
    EXPECT_EQ(quest_plan_phase_id(Json()), early_plan);
    EXPECT_EQ(quest_plan_phase_id(parsed(R"({"phase_groups": [{"phase_id": "x"}]})")), "x");

    struct Case {
        const char *state, *plan, *key;
    };
    // The state's "unknown" is passed over for the plan's game id. Failing that, the plan id
    // serves, with a prefix that isn't added twice, and "None" counts as no id.
    for (const Case& c : {Case{R"({"gameId": "unknown"})", R"({"gameId": 8123})", "8123"},
                          Case{"null", R"({"planId": "abc"})", "quest_plan_abc"},
                          Case{"null", R"({"planId": "quest_plan_abc"})", "quest_plan_abc"},
                          Case{"null", R"({"planId": "None"})", "runtime_game"}})
        EXPECT_EQ(quest_game_key(parsed(c.state), parsed(c.plan)), c.key);
}

}
}
