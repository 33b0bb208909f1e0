/*
 * Checks the history entry built from a quest state and the rating of its phase: the rating says
 * which tasks are kept, and the state supplies what the rating lacks, such as goals, reasons and
 * events.
 */
#include "coach/quests/quest_history.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(QuestHistory, KeepsTheRatedTasksWithTheirLatestEvents) {
    Json state = parsed(R"({"tasks_by_id": {"a": {"name": "稳住", "grade": "B", "goal_text": "少死",
        "generatedReason": [1, 2, 3, 4, 5]}}})");
    Json& events = state.member("tasks_by_id").member("a").set("progress_events", Json::array());
    // Of these 55 events the last 40 are kept, so the first one left is at 55 - 40 = 15.
    for (int i = 0; i < 55; ++i) events.push(Json::object({{"game_time_sec", i}, {"label", "x"}, {"points", 1}}));
    Json rating = parsed(R"({"phase_id": " early_plan ", "overall_grade": "A",
                             "tasks": [{"taskId": "a", "grade": null, "assessment": "good"}]})");
    // With these the rating has 15 tasks, of which 12 are kept. The state doesn't know the task
    // gone, which is kept all the same, with an empty list of events.
    for (int i = 0; i < 14; ++i) rating.member("tasks").push(Json::object({{"task_id", "gone"}}));

    const auto history = build_quest_history_entry(state, rating).value();
    EXPECT_EQ(history.phase_id, "early_plan");
    EXPECT_EQ(history.entry["overallGrade"], Json("A"));
    EXPECT_EQ(history.entry["tasks"].size(), 12u);
    const Json& task = history.entry["tasks"][0];
    // The rating's grade is null, so the state's own B is used.
    EXPECT_EQ(task["grade"], Json("B"));
    EXPECT_EQ(task["goal"], Json("少死"));
    EXPECT_EQ(task["assessment"], Json("good"));
    EXPECT_EQ(task["reasons"].size(), 4u);
    EXPECT_EQ(task["events"].size(), 40u);
    EXPECT_EQ(task["events"][0], parsed(R"({"at": 15, "label": "x", "points": 1, "mode": null})"));
    EXPECT_EQ(history.entry["tasks"][1]["events"], Json::array());
}

TEST(QuestHistory, NothingRatedIsNothingKept) {
    // A blank phase id is as good as none, even with a task beside it, and a phase without tasks
    // isn't enough either.
    for (const char* rating : {R"({"phaseId": " ", "tasks": [{}]})", R"({"phaseId": "early_plan", "tasks": []})", "{}"})
        EXPECT_FALSE(build_quest_history_entry({}, parsed(rating))) << rating;
}

}
}
