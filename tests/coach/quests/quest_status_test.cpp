/*
 * Checks the state shown when there are no quest tasks, and the comparison that decides whether
 * two quest states look the same to a reader.
 */
#include "coach/quests/quest_status.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

TEST(QuestStatus, SaysWhyThereAreNoTasks) {
    const Json plan = parse_json(R"({"planId": "p1", "plan_id": "p2"})").value();
    // quota is no reason that the reader is told, so it turns into planner_error. Of the two plan
    // ids the camelCase one wins.
    const Json state = quest_planner_status("MID", 12.5, "quota", plan, 1000);
    EXPECT_EQ(state["unavailable"].to_text(), R"({"message":"本局任务暂不可用","reason":"planner_error"})");
    EXPECT_EQ(state["plan_id"], Json("p1"));
    EXPECT_TRUE(state["gameId"].is_null());
    EXPECT_EQ(quest_planner_status("", 0, "phase_expired", {}, 0)["unavailable"]["message"],
              Json("前期任务阶段已结束"));
}

TEST(QuestStatus, AReaderDoesntNoticeTheTime) {
    const Json state = quest_planner_status("MID", 1, "auth_required", {}, 1);
    // Role, game time and clock all differ here, yet the state counts as the same; another reason
    // doesn't.
    EXPECT_TRUE(is_same_quest_state(quest_planner_status("TOP", 2, "auth_required", {}, 2), state));
    EXPECT_FALSE(is_same_quest_state(quest_planner_status("MID", 1, "phase_expired", {}, 1), state));

    const Json with_task = parse_json(R"({"tasks_by_id": {"a": {"rawScore": 1}}})").value();
    // The spelling of the key makes no difference, but a changed score does.
    EXPECT_TRUE(is_same_quest_state(parse_json(R"({"tasksById": {"a": {"rawScore": 1}}})").value(), with_task));
    EXPECT_FALSE(is_same_quest_state(parse_json(R"({"tasksById": {"a": {"rawScore": 2}}})").value(), with_task));
}

}
}
