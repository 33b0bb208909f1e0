/*
 * Checks two lane goals measured in minions: being ahead shortly before a great monster appears,
 * and not falling further behind from one minute to the next. The first is judged from a single
 * moment and the state of the lane. The second needs memory, so the test feeds the progress record
 * of each tick into the next.
 */
#include "coach/quests/lane_economy.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "coach/quests/task_metric.hpp"
#include "task_moment.hpp"

namespace tarnivel::coach {
namespace {

TEST(LaneEconomy, ALeadCountsJustBeforeAGreatMonsterAppears) {
    // The minimum of -3 doesn't let an even lane pass: the case with a lead of 0 finds nothing.
    const Json task = parsed(R"({"taskId": "mid_lane_pressure", "completionMethods": [
        {"id": "mid_lead_resource_window", "minCreepScoreLead": -3}, {"id": "adc_lead_resource_window"}]})");
    // The current state outweighs the trend, which speaks for the enemy.
    const Json pressing =
        parsed(R"({"lanes": {"mid": {"current_state": "ally_pressing", "trend": "enemy_priority"}}})");
    struct Case {
        const char* name;
        double time;
        int lead;
        const char* label;
    };
    // The first dragon comes at 300, so 240 is exactly a minute before and 239 a second too early.
    const Case cases[] = {{"a minute before the dragon", 240, 1, "04:00 领先时在小龙刷新前拿到线权"},
                          {"too early", 239, 9, ""},
                          {"no lead", 245, 0, ""},
                          {"the grubs", 430, 6, "07:10 领先时在巢虫刷新前拿到线权"},
                          {"nothing more comes early", 850, 9, ""}};
    for (const Case& c : cases) {
        TaskMoment moment{
            .time = c.time, .snapshot = TaskMoment::lane("MID", 50 + c.lead, 50), .lane_pressure = pressing};
        moment.snapshot.member("events").member("Events").push(
            parsed(R"({"EventName": "DragonKill", "EventTime": 320})"));
        // Before 320 the dragon kill would lie in the future, so the events are taken out again.
        if (c.time < 320) moment.snapshot.set("events", {});
        const auto found = lead_resource_window(task, moment.tick());
        EXPECT_EQ(found ? text_of(found->evidence["label"]) : "", c.label) << c.name;
    }
    TaskMoment contested{.time = 245, .snapshot = TaskMoment::lane("MID", 60, 50)};
    EXPECT_FALSE(lead_resource_window(task, contested.tick())) << "nobody knows how the lane stands";
}

// From minute to minute: the first difference of each is what the next is held against.
TEST(LaneEconomy, ADeficitMayNotGrow) {
    const Json task =
        parsed(R"({"taskId": "adc_not_behind", "completionMethods": [{"id": "adc_cs_deficit_hold_minute"}]})");
    TaskMoment moment;
    auto hold_at = [&](double time, int behind) {
        moment.time = time;
        moment.snapshot = TaskMoment::lane("BOTTOM", 50 - behind, 50);
        const auto found = track_cs_deficit(task, moment.tick());
        const Json record = build_task_progress(task, moment.tick());
        // Replaced last, because both calls above must still see the record of the tick before.
        moment.previous = Json::object({{"tasks_by_id", Json::object({{"adc_not_behind", record}})}});
        return found ? std::string(text_of(found->evidence["label"])) : std::string();
    };
    EXPECT_EQ(hold_at(245, 6), "") << "nothing to compare with";
    EXPECT_EQ(hold_at(270, 9), "");
    EXPECT_EQ(hold_at(305, 6), "05:00 落后时补刀差没有继续扩大");
    // Minute four is held at its first value, 6. Had the 9 seen at 270 replaced it, 7 would pass
    // here.
    EXPECT_EQ(hold_at(330, 7), "") << "it has grown since 04:00";
    EXPECT_EQ(hold_at(359, 5), "05:00 落后时补刀差没有继续扩大");
    EXPECT_EQ(hold_at(365, 0), "") << "not behind any more";
    // 500 seconds is in minute eight, and no tick fell in minute seven.
    EXPECT_EQ(hold_at(500, 1), "") << "a minute is missing";
}

}
}
