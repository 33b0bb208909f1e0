/*
 * Tests the quest state that is rebuilt on each tick from the plan, the match and the state
 * before. plan_of writes a plan with one phase group, state_at runs the builder on a moment, and
 * the tests read the finished state. Progress lives on just because the last state is handed in
 * again as previous, so a test about several ticks must pass it along.
 */
#include "coach/quests/quest_runtime_state.hpp"
#include <gmock/gmock.h>
#include "coach/context/quest_state.hpp"
#include "coach/quests/task_moment.hpp"

namespace tarnivel::coach {
namespace {

Json state_at(const TaskMoment& moment, const Json& plan) {
    // The tests here give no jungle data, so one empty value serves both inputs.
    static const Json none;
    return build_quest_runtime_state({.match = moment.read(),
                                      .domain_events = moment.domain_events,
                                      .game_time = moment.time,
                                      .now_ms = 1000,
                                      .plan = plan,
                                      .previous_state = moment.previous,
                                      .jungle_state = none,
                                      .jungle_status = none,
                                      .lane_pressure = moment.lane_pressure,
                                      .client_context = moment.client_context,
                                      .screen = moment.screen});
}

// The keys are written in snake_case although the tests mostly read camelCase results. The group
// names no phase, and yet the state reports early_plan.
Json plan_of(std::string_view active_ids, std::string_view tasks, std::string_view role = "TOP") {
    return Json::object({{"role", role},
                         {"plan_id", "p1"},
                         {"phase_groups", Json::array({Json::object({{"active_task_ids", parsed(active_ids)}})})},
                         {"tasks_by_id", parsed(tasks)}});
}

// Tick after tick the state before says what has been earned.
TEST(QuestRuntimeState, WhatWasEarnedStaysWithTheTask) {
    const Json plan = plan_of(R"(["top_not_behind"])", R"({"top_not_behind": {"taskId": "top_not_behind",
        "slot": "backup", "name": "发育", "completionMethods": [{"id": "top_cs_lead_minute"}]}})");
    // At 245 seconds the minute of 240 is judged, and 62 creeps against 56 are lead enough to win
    // it.
    TaskMoment moment{.time = 245, .snapshot = TaskMoment::lane("TOP", 62, 56)};
    Json state = state_at(moment, plan);
    ASSERT_EQ(state["recentProgressEvents"].size(), 1u);
    // This has to be a copy, because state is moved into the next moment below.
    const Json won = state["recentProgressEvents"][0];
    EXPECT_EQ(won["sourceEventId"], Json("top_cs_lead_minute_240"));
    EXPECT_EQ(won["label"], Json("04:00 补刀领先敌方上路至少一波"));

    // Now the opponent leads with 70 to 62, so the minute of 300 adds nothing, and the event won
    // before can come only from previous.
    moment = {.time = 305, .snapshot = TaskMoment::lane("TOP", 62, 70), .previous = std::move(state)};
    state = state_at(moment, plan);
    EXPECT_EQ(state["recentProgressEvents"], Json::array({won}));
    EXPECT_EQ(state["state"], Json("available"));
    EXPECT_EQ(state["planId"], Json("p1"));
    EXPECT_EQ(state["selected_task_id"], Json("top_not_behind"));
    EXPECT_EQ(state["currentPhaseId"], Json("early_plan"));
    const Json& line = state["compactLines"][0];
    EXPECT_EQ(line["label"], Json("备用"));
    EXPECT_EQ(line["text"], state["tasksById"]["top_not_behind"]["compactLine"]);

    // The told form carries the nested data under both spellings, so a reader of either one finds
    // the same events.
    const Json told = told_quest_state(state);
    EXPECT_EQ(told["recent_progress_events"], Json::array({won}));
    EXPECT_EQ(told["compact_lines"], told["compactLines"]);
    EXPECT_EQ(told["tasks_by_id"], told["tasksById"]);
    EXPECT_EQ(told["tasks_by_id"]["top_not_behind"]["progress_events"], Json::array({won}));
}

TEST(QuestRuntimeState, OnlyTasksOfThePhaseThatThePlanKnowsAreThere) {
    const char* tasks = R"({"a": {"taskId": "a"}, "b": {"taskId": "b"}, "c": {"taskId": "c"}})";
    // x isn't among the tasks and 7 isn't a text, so two lines remain, in the order of the active
    // ids: c, then a. The selection looks at the first id alone and doesn't move on to c. b is
    // known but not active.
    const Json state = state_at({}, plan_of(R"(["x", 7, "c", "a"])", tasks));
    EXPECT_TRUE(state["selectedTaskId"].is_null()) << "the first one is unknown";
    EXPECT_EQ(state["compactLines"].size(), 2u);
    EXPECT_EQ(state["compactLines"][0]["taskId"], Json("c"));
    EXPECT_FALSE(state["tasksById"].contains("b"));

    // A task in the second group doesn't help when the first is empty. An active id without its
    // task and a missing plan end the same way.
    Json later = plan_of("[]", tasks);
    later.member("phase_groups").push(plan_of(R"(["a"])", "{}")["phase_groups"][0]);
    for (const Json& plan : {later, plan_of(R"(["a"])", "{}"), Json()})
        EXPECT_EQ(state_at({}, plan)["unavailable"]["reason"], Json("planner_error"));
}

// A jungler who is ahead in a team that is behind
TEST(QuestRuntimeState, AJunglerApartFromHisTeamIsObserved) {
    // The jungler has 4 kills to the other's 2, while his team has 4 to 8. The game id of
    // undefined is passed over for game_id 7, which comes out as text.
    TaskMoment moment;
    moment.snapshot = parsed(
        R"({"gameData": {"gameId": " undefined "}, "game_id": 7, "activePlayer": {"riotId": "Me#EUW"}, "allPlayers": [
        {"riotId": "Me#EUW", "team": "ORDER", "position": "JUNGLE", "scores": {"kills": 4}},
        {"team": "CHAOS", "position": "JUNGLE", "scores": {"kills": 2}},
        {"team": "CHAOS", "position": "TOP", "scores": {"kills": 6}}]})");
    const char* tasks = R"({"mid_gank": {"taskId": "mid_gank"}})";
    // An empty role in the plan still counts as jungle for this player, whose position is JUNGLE,
    // but a role of TOP outweighs that position.
    for (const auto& [role, is_observed] : {std::pair("JUNGLE", true), std::pair("", true), std::pair("TOP", false)}) {
        const Json state = state_at(moment, plan_of(R"(["mid_gank"])", tasks, role));
        EXPECT_EQ(state["stateFlags"]["isObserving"], Json(is_observed)) << role;
        EXPECT_EQ(state["tasksById"]["mid_gank"]["status"], Json(is_observed ? "observing" : "active")) << role;
        EXPECT_EQ(state["gameId"], Json("7"));
    }
    // The enemy now has 7 kills to 4. Three kills at 300 gold make 900, where the four before made
    // 1200.
    moment.snapshot.member("allPlayers").item(2).member("scores").set("kills", 5);
    EXPECT_EQ(state_at(moment, plan_of(R"(["mid_gank"])", tasks, "JUNGLE"))["stateFlags"]["isObserving"], Json(false))
        << "900 isn't far behind";
}

}
}
