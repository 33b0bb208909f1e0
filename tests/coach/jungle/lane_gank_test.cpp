/*
 * Checks how evidence about one lane turns into a decision on whether the jungler should go there.
 * A small fixture builds the evidence from JSON for the first tests, while later ones fill in
 * LaneGankEvidence by hand, so that a rule can be met alone. The checks follow the evidence
 * through the setup score, the backing a lane gives at a monster, the permission scores and the
 * thresholds a plan moves, up to the answer for a pending window.
 */
#include <gmock/gmock.h>
#include "coach/jungle/gank_lane_context.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

// The bottom lane, seen by ORDER's jungler
struct Lane {
    Json counts = Json::object();
    Json visual = parsed(R"({"minimap_positions": []})");
    // Brand starts dead, so one enemy is alive and one is dead. Braum's health of 0.6 differs from
    // Jinx's 0.7, so a test can tell whose value the lane reports.
    Json champions = parsed(R"({
        "ally": {"ADC": {"champion": "Jinx", "dead": false, "healthPct": 0.7, "resourcePct": 0.5},
                 "SUPPORT": {"champion": "Braum", "dead": false, "healthPct": 0.6, "resourcePct": 0.6}},
        "enemy": {"ADC": {"champion": "Draven", "dead": false}, "SUPPORT": {"champion": "Brand", "dead": true}}})");

    // Adds another icon of Jinx instead of moving the first, so chained calls leave several to
    // choose from. Progress runs in one direction whatever the team: 0.57 is pressing for ORDER
    // but not for CHAOS.
    Lane& see(double progress, double confidence = 0.9) {
        visual.member("minimap_positions")
            .push(Json::object({{"team", "ally"},
                                {"champion", "Jinx"},
                                {"lane_region", "bot"},
                                {"confidence", confidence},
                                {"progress", progress}}));
        return *this;
    }
    LaneGankEvidence read(std::string_view team = "ORDER", std::string_view camera = "bot") const {
        return build_gank_lane_context("bot", {counts, visual, champions, team, camera});
    }
};

TEST(LaneGank, TheLaneIsReadFromWhatIsKnown) {
    Lane lane;
    lane.counts.set("bot", parsed(R"({"ally": 5, "enemy": 2, "confidence": 0.65})"));
    const LaneGankEvidence found = lane.see(0.5).see(0.57).read();
    EXPECT_EQ(found.enemy_alive_count, 1u);
    EXPECT_EQ(found.enemy_dead_count, 1u);
    EXPECT_TRUE(found.enemy_can_contest());
    EXPECT_EQ(found.ally_map_progress, 0.57);
    EXPECT_TRUE(found.ally_pressing_by_map);
    EXPECT_TRUE(found.ally_pressing_by_camera_minions);
    EXPECT_EQ(found.teammates.health, 0.6);
    EXPECT_TRUE(found.teammates_seen.located);
    // The same counts of 5 to 2 say nothing about bot while the camera shows mid.
    EXPECT_FALSE(lane.read("ORDER", "mid").ally_pressing_by_camera_minions);
    EXPECT_FALSE(lane.read("CHAOS").ally_pressing_by_map);
    // A fresh Lane, since the two surer icons in the first one would still answer.
    EXPECT_FALSE(Lane().see(0.6, 0.5).read().ally_map_progress) << "not sure enough";

    const JungleLaneSetup& setup = found.setup;
    EXPECT_THAT(setup.support_reasons, ElementsAre("enemy_low_escape_target", "ally_reliable_cc_or_setup"));
    EXPECT_EQ(setup.vulnerability_score, 18) << "two, up to the limit";
    EXPECT_TRUE(setup.strong_setup);
    EXPECT_EQ(setup.data_source, "fallback");
}

TEST(LaneGank, AnUltimateCountsOnlyWhenItIsReady) {
    Lane lane;
    lane.champions.member("ally").set("SUPPORT", parsed(R"({"champion": "Leona", "level": 6})"));
    // The ultimate is worth 25 points, from 20 to 45, but level 6 alone doesn't earn them: until
    // ultimateReady is set there is a caution instead.
    EXPECT_EQ(lane.read().setup.setup_score, 20);
    EXPECT_THAT(lane.read().setup.caution_reasons, ElementsAre("ally_ultimate_setup_not_verified_ready"));
    lane.champions.member("ally").member("SUPPORT").set("ultimateReady", true);
    EXPECT_EQ(lane.read().setup.setup_score, 45);
}

TEST(LaneGank, WhetherTheLaneCanBackTheJunglerAtAMonster) {
    struct Case {
        const char* name;
        void (*prepare)(LaneGankEvidence&);
        bool is_blocked, is_ready, is_even;
    };
    // A dead ally blocks only while an enemy lives. Pressing counts for nothing if the enemies'
    // state isn't known, and once they are known to be dead the lane is ready even without a
    // health value.
    const Case cases[] = {
        {"pressing", [](LaneGankEvidence& l) { l.ally_pressing_by_map = true; }, false, true, true},
        {"even", [](LaneGankEvidence& l) { l.ally_even_or_better_by_map = true; }, false, false, true},
        {"unclear", [](LaneGankEvidence&) {}, false, false, false},
        {"an ally is dead", [](LaneGankEvidence& l) { l.teammates.any_dead = true; }, true, false, false},
        {"so are the enemies", [](LaneGankEvidence& l) { l.teammates.any_dead = true, l.enemy_alive_count = 0; }, false,
         false, false},
        {"no mana", [](LaneGankEvidence& l) { l.teammates.resource = 0.2; }, true, false, false},
        {"nobody knows the enemies",
         [](LaneGankEvidence& l) { l.enemy_alive_known = false, l.ally_pressing_by_map = true; }, false, false, false},
        {"the enemies are dead", [](LaneGankEvidence& l) { l.enemy_alive_count = 0, l.teammates.health.reset(); },
         false, true, true},
    };
    for (const Case& c : cases) {
        // Healthy allies, one living enemy and no word on where the wave stands: this is why the
        // unclear row is neither blocked nor ready.
        LaneGankEvidence lane{.teammates = {.health = 0.8, .resource = 0.8, .any_dead = false},
                              .enemy_alive_known = true,
                              .enemy_alive_count = 1};
        c.prepare(lane);
        EXPECT_EQ(objective_risk_blocked(lane), c.is_blocked) << c.name;
        EXPECT_EQ(objective_support_ready(lane), c.is_ready) << c.name;
        EXPECT_EQ(objective_even_or_better_verified(lane), c.is_even) << c.name;
    }
}

TEST(LaneGank, Permission) {
    struct Case {
        const char* name;
        LaneGankEvidence lane;
        std::int64_t by_map, by_camera;
    };
    // The first row is the base, 42 by map and 45 by camera; read the others as differences from
    // it. An ally at home costs 40 in both, healthy allies add 8. Minions move only the camera's
    // score, and not below a confidence of 0.65: two more add 12, five fewer take 18. The last row
    // loses 12 by map, the size of its escape penalty, and 30 by camera.
    const Case cases[] = {
        {"nothing known", {}, 42, 45},
        {"an ally at home", {.teammates_seen = {true, true}}, 2, 5},
        {"healthy allies", {.teammates = {.health = 0.62, .resource = 0.45}}, 50, 53},
        {"weak allies", {.teammates = {.health = 0.22, .resource = 0.12}}, 0, 3},
        {"minions not counted surely", {.setup = {.minion_delta = 3, .count_confidence = 0.64}}, 42, 45},
        {"more minions", {.setup = {.minion_delta = 2, .count_confidence = 0.65}}, 42, 57},
        {"far fewer minions", {.setup = {.minion_delta = -5, .count_confidence = 0.65}}, 42, 27},
        {"a weak enemy", {.enemy_health_min = 0.45}, 42, 63},
        {"a healthy enemy who escapes", {.setup = {.escape_penalty = 12}, .enemy_health_min = 0.82}, 30, 15},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(map_only_gank_permission_score(c.lane), c.by_map) << c.name;
        EXPECT_EQ(camera_gank_permission_score(c.lane), c.by_camera) << c.name;
    }
    // Index 8 is the last row, the enemy who escapes; a row inserted above it shifts the index.
    EXPECT_TRUE(enemy_escape_blocks_gank(cases[8].lane));
    // 0.649 is written as 0.65 and still isn't verified, so the flag must not be worked out from
    // the rounded number.
    const Json record = lane_gank_evidence_json({.setup = {.count_confidence = 0.649}, .camera_lane_matches = true});
    EXPECT_EQ(record["confidence"].as_f64(), 0.65);
    EXPECT_EQ(record["cameraMinionCountVerified"].as_bool(), false);
}

TEST(LaneGank, ThePlanMovesTheThresholds) {
    struct Case {
        const char* action;
        std::int64_t route_cost;
        double modifier;
        std::int64_t camera, map;
    };
    // A route cost of 65 lifts even go_gank to 70 and 72, as high as a skip with a modifier of -3,
    // while a modifier of 9 holds the skip down to 62 and 64. The capital S in the last row leaves
    // both at 62, like an unknown action.
    const Case cases[] = {{"unknown", 64, 0, 62, 62},       {"go_gank", 0, 9, 54, 58},
                          {"skip_and_clear", 0, 9, 62, 64}, {"skip_and_clear", 0, -3, 70, 72},
                          {"go_gank", 65, 0, 70, 72},       {"Skip_and_clear", 0, 0, 62, 62}};
    for (const Case& c : cases) {
        const JunglePlanLaneEntry entry{
            .action = c.action, .route_cost_score = c.route_cost, .score_modifier = c.modifier};
        EXPECT_EQ(entry.camera_go_threshold(), c.camera) << c.action << c.modifier;
        EXPECT_EQ(entry.map_go_threshold(), c.map) << c.action << c.modifier;
    }
    const JunglePlanLaneBias plan{.entries = {{"top", {.lane = "top", .score_modifier = -2.25}}}, .available = true};
    const Json record = jungle_plan_lane_bias_json(plan);
    // -2.25 lies halfway between two decimals and is rounded away from zero.
    EXPECT_EQ(record["lanes"][0]["scoreModifier"].as_f64(), -2.3);
    // The plan has an entry for top alone, yet bot is listed too, with a source that says so.
    EXPECT_EQ(record["lanes"][2]["lane"].as_text(), "bot");
    EXPECT_EQ(record["lanes"][2]["source"].as_text(), "unavailable");
}

TEST(LaneGank, AWindowThatWaitsNeedsTheCamerasScore) {
    LaneWindowRecord window;
    window.lane = "top";
    JunglePlanLaneBias plan;
    // The 65 is the camera's base of 45 plus this setup score of 20; 62 is the threshold without a
    // plan entry for the lane.
    LaneGankEvidence lane{.setup = {.setup_score = 20, .strong_setup = true}};
    EXPECT_TRUE(pending_window_camera_go(window, lane, plan)) << "65 reaches 62";
    lane.teammates.any_dead = true;
    EXPECT_FALSE(pending_window_camera_go(window, lane, plan));
    lane.teammates.any_dead = false;

    plan.entries["top"] = {.action = "skip_and_clear", .score_modifier = 5};
    window.score = 40;
    window.age_ms = 8999;
    EXPECT_FALSE(pending_window_camera_go(window, lane, plan)) << "the plan is against it";
    // One millisecond turns the answer, with the same score, evidence and plan as at 8999.
    window.age_ms = 9000;
    EXPECT_TRUE(pending_window_camera_go(window, lane, plan)) << "but it has lasted: 70 reaches 65";
}

TEST(LaneGank, AQuestPlanIsFoundAnywhere) {
    // The first object has both spellings of the key, and the "x" under schemaVersion overrules
    // the other. The search therefore goes on to the plan nested in the second object.
    const Json inside = parsed(R"([{"schemaVersion": "x", "schema_version": "quest_plan_v1"},
                                   {"plan": {"schema_version": "quest_plan_v1", "id": 2}}])");
    const Json* found = find_quest_plan(inside);
    ASSERT_TRUE(found);
    EXPECT_EQ((*found)["id"].as_i64(), 2);
    EXPECT_FALSE(find_quest_plan(inside[0]));
}

}
}
