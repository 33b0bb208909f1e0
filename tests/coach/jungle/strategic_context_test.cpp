/*
 * Follows an objective trigger through build_objective_strategic_evidence into
 * compose_jungle_strategic_context, and separately checks what is made of the tracking of the
 * enemy jungler. The evidence is built first, since the context takes it as an input. Null stands
 * for a source that has nothing to say, and the builders answer it with defaults instead of
 * failing.
 */
#include "coach/jungle/strategic_context.hpp"
#include <gtest/gtest.h>
#include "coach/jungle/jungler_hypothesis.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(StrategicContext, TheObjectiveIsReadFromTheTrigger) {
    struct Case {
        const char *id, *key, *seconds_left;
    };
    // The last part of the key is the time and the one before it the objective, whatever precedes
    // them: strategic:a:b:300 gives b. 420 - 371.26 is 48.74, told as 48.7; 300 has passed and
    // gives 0.0. Without a number at the end the objective is unknown and the time null.
    const Case cases[] = {{"strategic:dragon:420", "dragon", "48.7"},
                          {"baron:1200", "baron", "828.7"},
                          {"strategic:a:b:300", "b", "0.0"},
                          {"strategic:dragon", "unknown", "null"},
                          {"strategic:dragon:soon", "unknown", "null"}};
    const Json nothing;
    for (const Case& c : cases) {
        const Json evidence = build_objective_strategic_evidence({.key = c.id, .game_time = 371.26},
                                                                 {nothing, nothing, nothing, nothing});
        EXPECT_EQ(evidence["objectiveKey"].as_text(), c.key) << c.id;
        EXPECT_EQ(evidence["etaSeconds"].to_text(), c.seconds_left) << c.id;
        EXPECT_EQ(evidence["available"].as_bool(), false);
    }
}

TEST(StrategicContext, TheJudgementOfTheLightIsPassedOn) {
    const Json status = parsed(R"({"tone": " go ", "evidence": {"lane": " top ", "missingEvidence": ["m"],
        "resource_decision": {"decision": "commit", "junglePower": 3,
                              "jungleResourceDecisionTreePackage": {"fallback_options": ["farm"]}}}})");
    const Json policy = parsed(R"({"teamPowerContext": {"strongNow": true}})"), nothing;
    const StrategicTrigger trigger{.key = "strategic:dragon:420", .target = "小龙", .node_kind = "level_6_strategy"};
    const Json evidence = build_objective_strategic_evidence(trigger, {status, policy, nothing, nothing});
    EXPECT_EQ(evidence["available"].as_bool(), true);
    EXPECT_EQ(evidence["team_power_context"]["strongNow"].as_bool(), true);
    // The tone came with spaces around it and is trimmed, as is the lane below.
    EXPECT_EQ(evidence["statusSummary"]["tone"].as_text(), "go");

    const Json context = compose_jungle_strategic_context(trigger, status, evidence, nothing);
    EXPECT_EQ(context["level6_context"]["candidateLane"].as_text(), "top");
    EXPECT_EQ(context["level6_context"]["missing_checks"][0].as_text(), "m");
    EXPECT_EQ(context["objective_context"]["fallback_options"][0].as_text(), "farm");
    EXPECT_EQ(context["objective_context"]["target_objective"].as_text(), "dragon");
    // Without evidence no objective has been read from the trigger, so its target is given as it
    // stands.
    EXPECT_EQ(
        compose_jungle_strategic_context(trigger, nothing, nothing, nothing)["objective_context"]["target_objective"]
            .as_text(),
        "小龙");
}

TEST(JunglerHypothesis, IsFoundWhereverItStandsAndSaysThatItIsOne) {
    // The outer tracking is empty and is passed over for the nested one in the other spelling.
    // Confidence comes from beside the hypothesis, and the blank precision gives way to
    // side_or_zone_only.
    const Json told = build_enemy_jungler_hypothesis(parsed(R"({"enemyJungleTracking": {},
        "runtimeEvidence": {"championState": {"enemy_jungle_tracking": {"source": "s", "confidence": 0.7,
            "currentHypothesis": {"projected_side": "upper", "precision": " ", "lastSightingAgeSec": 12}}}}})"));
    EXPECT_EQ(told["projectedSide"].as_text(), "upper");
    EXPECT_EQ(told["confidence"].as_f64(), 0.7);
    EXPECT_EQ(told["precision"].as_text(), "side_or_zone_only");
    EXPECT_EQ(told["last_sighting_age_sec"].as_f64(), 12);
    EXPECT_TRUE(told["status"].is_null());
    EXPECT_EQ(told["claim_policy"].as_text(), "prediction_not_vision_fact");
    EXPECT_TRUE(build_enemy_jungler_hypothesis(parsed(R"({"enemyJungleTracking": {"available": false}})")).is_null());
}

}
}
