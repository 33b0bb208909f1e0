/*
 * Checks the small lookups that other quest code asks about tasks: the lane a task aims at, the
 * minute at which creeps are compared, the running task about great monsters, and whether a plan
 * request is still the latest. The first three are plain functions of their input. The ticket slot
 * alone keeps state, so its calls depend on their order.
 */
#include "coach/quests/task_lookups.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "coach/quests/bound_task_context.hpp"
#include "coach/quests/quest_plan_ticket.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(TaskLookups, ATasksLaneHasManyNames) {
    EXPECT_EQ(task_target_lane(parsed(R"({"targetLane": " Support "})")), "bot");
    // A targetLane that is no lane doesn't end the search. The list is tried next, where "river"
    // and 3 are skipped and "bottom" is read as bot.
    EXPECT_EQ(task_target_lane(parsed(R"({"targetLane": "jungle", "target_lanes": ["river", 3, "bottom"]})")), "bot");
    EXPECT_FALSE(task_target_lane({}));
}

TEST(TaskLookups, CreepsAreComparedByTheMinute) {
    EXPECT_FALSE(cs_marker_minute(179.9));
    EXPECT_EQ(cs_marker_minute(180), 180);
    // Times are rounded down to the full minute, so 299.5 gives 240. The result is held at 840 for
    // later times, and there is none before 180.
    EXPECT_EQ(cs_marker_minute(299.5), 240);
    EXPECT_EQ(cs_marker_minute(1000), 840);
    EXPECT_FALSE(cs_marker_minute(std::nan("")));
}

TEST(BoundTask, IsOneAboutGreatMonstersThatGoesOn) {
    EXPECT_TRUE(is_live_resource_task("crossmap_trade", parsed(R"({"status": "active"})")));
    EXPECT_FALSE(is_live_resource_task("x", parsed(R"({"resourceMode": "Trade", "status": "Completed"})")));
    // A task without a status counts as going on; its type, compared without regard to case, makes
    // it one about resources.
    EXPECT_TRUE(is_live_resource_task("x", parsed(R"({"taskType": "early_Resource"})")));
    EXPECT_FALSE(is_live_resource_task("x", parsed(R"({"status": "active"})")));
}

TEST(BoundTask, IsToldInShort) {
    const Json context =
        build_chain_trade_tasks("t", parsed(R"({"name": "换资源", "generatedReason": ["a", 1, "b", "c", "d"],
        "completionMethods": [{"id": "1"}, "x", {"id": "2", "points": 3}, {"id": "3"}, {"id": "4"}, {"id": "5"}]})"));
    EXPECT_EQ(context["bound_task_id"], Json("t"));
    EXPECT_EQ(context["resourceMode"], Json("chain"));
    // The number is dropped before the first three texts are taken, so "d" is the one left over.
    EXPECT_EQ(context["generatedReason"], Json::array({"a", "b", "c"}));
    // Five of the six entries are objects, and the first four of those are kept. Points are handed
    // on as scorePoints, and a missing label becomes an empty one.
    EXPECT_EQ(context["completionMethods"].size(), 4u);
    EXPECT_EQ(context["completionMethods"][1], parsed(R"({"id": "2", "label": "", "scorePoints": 3})"));
    EXPECT_EQ(build_chain_trade_tasks("t", parsed(R"({"generatedReason": "a"})"))["generatedReason"], Json::array());
}

TEST(BoundTask, IsTheMostTellingOfTheRunningTasks) {
    auto bound = [](std::string_view tasks, std::string_view state = "available") {
        const Json quests =
            Json::object({{"schemaVersion", "quest_runtime_state_v1"}, {"state", state}, {"tasksById", parsed(tasks)}});
        return std::string(text_of(quest_bound_task_context(quests)["boundTaskId"]));
    };
    const char* tasks = R"({"a": {"taskType": "resource"}, "early_resources": {"status": "completed"},
                            "crossmap_trade": {"status": "active"}})";
    // "a" could be bound as well, as its type is that of "b" below, but crossmap_trade goes first.
    // early_resources is out because it is completed.
    EXPECT_EQ(bound(tasks), "crossmap_trade");
    EXPECT_EQ(bound(tasks, "unavailable"), "");
    EXPECT_EQ(bound(R"({"a": {}, "b": {"taskType": "resource"}})"), "b");
    EXPECT_EQ(bound(R"({"a": {}})"), "");
}

TEST(QuestPlanTicket, OnlyTheLatestRequestIsWanted) {
    QuestPlanTicketSlot slot;
    // Declarators are evaluated from left to right, so the first ticket is surely issued before
    // the second, and issuing the second stops the first.
    const QuestPlanTicket first = issue_quest_plan_ticket(slot), second = issue_quest_plan_ticket(slot);
    EXPECT_TRUE(first.handle.stop_requested());
    EXPECT_FALSE(slot.matches(first));
    EXPECT_TRUE(slot.matches(second));
    reset_quest_plan_ticket(slot);
    EXPECT_TRUE(second.handle.stop_requested());
    EXPECT_FALSE(slot.matches(second));
    // A reset stops the current ticket but keeps the count. Two tickets came before, so this one
    // is number 3 and can't be mistaken for either.
    EXPECT_EQ(issue_quest_plan_ticket(slot).serial, 3u) << "counted since the program started";
}

}
}
