#include "coach/jungle/strategic_context.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(StrategicContext, TheObjectiveIsReadFromTheTrigger) {
    struct Case {
        const char *id, *key, *seconds_left;
    };
    const Case cases[] = {{"strategic:dragon:420", "dragon", "48.7"},
                          {"baron:1200", "baron", "828.7"},
                          {"strategic:a:b:300", "b", "0.0"},
                          {"strategic:dragon", "unknown", "null"},
                          {"strategic:dragon:soon", "unknown", "null"}};
    const Json nothing;
    for (const Case& c : cases) {
        const Json evidence = build_objective_strategic_evidence({.id = c.id, .game_time_sec = 371.26},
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
    const StrategicTrigger trigger{.id = "strategic:dragon:420", .label = "小龙", .node_kind = "level_6_strategy"};
    const Json evidence = build_objective_strategic_evidence(trigger, {status, policy, nothing, nothing});
    EXPECT_EQ(evidence["available"].as_bool(), true);
    EXPECT_EQ(evidence["team_power_context"]["strongNow"].as_bool(), true);
    EXPECT_EQ(evidence["statusSummary"]["tone"].as_text(), "go");

    const Json context = compose_jungle_strategic_context(trigger, status, evidence, nothing);
    EXPECT_EQ(context["level6_context"]["candidateLane"].as_text(), "top");
    EXPECT_EQ(context["level6_context"]["missing_checks"][0].as_text(), "m");
    EXPECT_EQ(context["objective_context"]["fallback_options"][0].as_text(), "farm");
    EXPECT_EQ(context["objective_context"]["target_objective"].as_text(), "dragon");
    EXPECT_EQ(
        compose_jungle_strategic_context(trigger, nothing, nothing, nothing)["objective_context"]["target_objective"]
            .as_text(),
        "小龙");
}

}
}
