/*
 * Builds the payload of a strategic tip request from a prepared match and checks what the backend
 * would be told. The constructor gives the coach a support's match at 260 seconds, and payload()
 * joins that state with a trigger and a quest state into one document. The tests then vary the
 * plan, the trigger, the lead or the rank.
 */
#include "coach/advice/strategic_tip_payload.hpp"
#include <gmock/gmock.h>
#include "coach/context/lcu_cycle.hpp"
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/match_documents.hpp"
#include "support/net/match_story.hpp"

namespace tarnivel::coach {
namespace {

const Json quest_state = parsed(R"({"schemaVersion": "quest_runtime_state_v1", "state": "available",
    "tasksById": {"early_resources": {"taskId": "early_resources", "goalText": "First dragon"}}})");

struct StrategicPayload : testing::Test {
    StrategicPayload() {
        coach.role = "SUPPORT";
        // The client context is derived from the snapshot, so the snapshot has to be set first.
        coach.snapshot = test::story_at(260);
        coach.client_context = run_lcu_cycle(coach.bridge, read_live_match(coach.snapshot)).context;
        coach.game_time = 260;
    }
    Json payload(StrategicTrigger trigger = {.trigger = "objective_strategy", .game_time = 260}) const {
        return build_strategic_tip_payload(coach.services, coach.tick(),
                                           new_strategic_trigger("SUPPORT:dragon:300", std::move(trigger)),
                                           {.quest_state = quest_state, .events = {}, .status = {}});
    }
    RunningCoach coach;
};

TEST_F(StrategicPayload, TellsOfTheMatchAndOfWhatAStrategyMaySay) {
    coach.bridge.area<bridge::MatchDocuments>().lock()->coach_plan = parsed(R"({"focus": "Protect the carry"})");
    const Json told = payload();
    EXPECT_EQ(told["role"], Json("SUPPORT"));
    EXPECT_EQ(told["lineup"]["ally"].size(), 5u);
    EXPECT_EQ(told["coachPlan"]["focus"], Json("Protect the carry"));
    EXPECT_TRUE(told["coachSessionProfile"].is_null());
    EXPECT_EQ(told["triggerNode"]["key"], Json("strategic:SUPPORT:dragon:300"));
    const Json& context = told["context"];
    EXPECT_EQ(context["questBoundTask"]["boundTaskId"], Json("early_resources"));
    EXPECT_EQ(context["teamState"]["allyAlive"], Json(5));
    EXPECT_EQ(context["aiEvidencePolicy"]["identity"], Json("ai_strategy_not_status_light"));
    EXPECT_TRUE(context["runtimeEvidence"]["source"].is_text()) << "also when nothing is known";
    // The same quest state is passed, but this level trigger, given without a game time, gets no
    // quest task bound to it.
    EXPECT_TRUE(payload({.trigger = "level_3_strategy"})["context"]["questBoundTask"].is_null());
}

TEST_F(StrategicPayload, FiguresAreWholeAndTheRankHasADefault) {
    // A half rounds up, 12.5 to 13, in both places that carry the figure, and NaN becomes 0.
    EXPECT_EQ(payload({.power_lead = 12.5})["gold_diff"], Json(13));
    EXPECT_EQ(payload({.power_lead = 12.5})["context"]["teamState"]["goldDiff"], Json(13));
    EXPECT_EQ(payload({.power_lead = NAN})["gold_diff"], Json(0));
    coach.client_context.erase("rank");
    EXPECT_EQ(payload()["rank"], Json("Platinum"));
    // A missing rank falls back to the default, but one that is present and null stays null.
    coach.client_context.set("rank", nullptr);
    EXPECT_EQ(payload()["rank"], Json());
}

}
}
