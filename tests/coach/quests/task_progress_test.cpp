/*
 * Checks the record that build_task_progress makes of a task at one moment of a match, and the
 * texts in it: the one-line summary, status, importance and the metric to watch. A TaskMoment
 * supplies the snapshot, the time and the previous state, and its tick() is read anew for each
 * record. Most tests fix one moment. The one about a lost lane feeds each record back as the
 * previous state, so the order of its calls matters.
 */
#include "coach/quests/task_progress.hpp"
#include <gtest/gtest.h>
#include "coach/quests/task_metric.hpp"
#include "coach/quests/task_texts.hpp"
#include "task_moment.hpp"

namespace tarnivel::coach {
namespace {

TEST(TaskProgress, TellsATaskInOneLine) {
    const Json task = parsed(R"({"taskId": "no_low_quality_death", "name": "稳住", "representativeMetric": "少死",
                                    "processScoring": {"startSec": 240}})");
    TaskMoment moment{.time = 179};
    // The built snapshot has no count of deaths, so one is put in: the player has not died yet.
    moment.snapshot.member("allPlayers").item(0).member("scores").set("deaths", 0);
    const Json waiting = build_task_progress(task, moment.tick());
    EXPECT_EQ(waiting["compactLine"], Json("保底 稳住 0分｜保持中｜待3分钟开始"));
    EXPECT_EQ(waiting["detail"]["currentProgressText"], Json("待结算（S12）"));

    moment.time = 200;
    // At 200 the task is graded although its processScoring starts at 240. The wait that the line
    // above told of ends at 180.
    const Json rated = build_task_progress(task, moment.tick());
    EXPECT_EQ(rated["compactLine"], Json("保底 稳住 0分·D｜未起步｜少死"));
    // The thresholds of this task are 12, 10, 7 and 4, so from 0 points it takes 4 to reach C and
    // 12 to reach S.
    EXPECT_EQ(rated["nextGradeText"], Json("+4到C"));
    EXPECT_EQ(rated["detail"]["current_progress_text"], Json("0分·D（+4到C，S12）"));
    EXPECT_EQ(rated["status_light"]["label"], Json("未起步"));
}

TEST(TaskProgress, IsWholeForATaskThatSaysNothing) {
    const Json record = build_task_progress(parsed(R"({"task_id": "x"})"), TaskMoment().tick());
    // A bare task has a par of 18, and its progress target is the S threshold that follows from
    // it, 23. Fields without a value are still there as empty ones, so a reader of the record
    // finds them.
    const Json expected = parsed(R"({"taskId": "x", "name": "", "display_order": 0, "score": {}, "qualityScore": {},
        "difficulty": "standard", "difficultyLabel": "标准", "activeWindow": null, "generatedReason": [],
        "resourceMode": null, "scorePar": 18, "status": "active", "progress": {"current": 0, "target": 23,
        "completed": false}, "progressEvents": [], "completionMethods": [], "importanceLabel": "任务"})");
    // Only the listed fields are compared. The record may hold more, except for the keys named in
    // the next loop, which must be absent and not merely null.
    for (const auto& [key, value] : expected.members()) EXPECT_EQ(record[key], value) << key;
    for (const char* key : {"laneScenario", "csDeficitTrack", "confidenceLabel"})
        EXPECT_FALSE(record.contains(key)) << key;
}

TEST(TaskProgress, ATaskThatOnlyGuidesHasNoPoints) {
    // The task has a par of 20 and a method with points, yet being informational outweighs both:
    // no score in the line, no thresholds and no next grade.
    const Json record = build_task_progress(
        parsed(R"({"taskId": "x", "name": "走位", "informational": true, "scorePar": 20, "laneScenario": "open",
                   "completionMethods": [{"id": "m", "label": "看小地图", "points": 2},
                                         {"id": "jungle_carry_sustain_minute"}]})"),
        TaskMoment().tick());
    EXPECT_EQ(record["compactLine"], Json("任务 走位｜指导｜"));
    EXPECT_EQ(record["grade"], Json("informational"));
    EXPECT_EQ(record["gradeThresholds"], Json::object());
    EXPECT_EQ(record["nextGradeText"], Json("指导型任务"));
    // The second method has no label, so it is left out of the text.
    EXPECT_EQ(record["detail"]["methodText"], Json::array({"+2 看小地图"}));
    EXPECT_EQ(record["laneScenarioDemoted"], Json(false));
    EXPECT_EQ(record["confidenceLabel"], Json("medium"));
}

TEST(TaskTexts, SayWhatATaskWaitsFor) {
    struct Case {
        const char *id, *type;
        double time;
        const char* expected;
    };
    // The times lie before the task can be judged. The type can decide the text over the id:
    // jungle_not_behind waits for minute 14 as a risk_control task. Not every waiting task names a
    // minute, as the planned gank and safe_scaling show, the latter one second before its start at
    // 840.
    const Case cases[] = {
        {"top_not_behind", "", 179, "待3分钟"},
        {"mid_not_behind", "level_spike_gank", 179, "计划中"},
        {"x", "duo_economy", 100, "待8分钟"},
        {"adc_carry_economy", "", 479, "待8分钟"},
        {"jungle_not_behind", "risk_control", 800, "待14分钟"},
        {"safe_scaling", "", 839, "保持中"},
    };
    for (const Case& c : cases) {
        const Json task = Json::object({{"taskId", c.id}, {"taskType", c.type}});
        EXPECT_EQ(task_status_label({c.id, c.type}, rate_task(task, 0, c.time), c.time), c.expected) << c.id;
    }
}

TEST(TaskTexts, ABreakthroughIsTheCoreOnlyAsTheTaskItself) {
    auto label = [](const char* more) {
        const Json task = changed(parsed(R"({"taskType": "lane_breakthrough", "displayOrder": 3})"), more);
        // The rating is made from the changed task, not the basic one, because slot and scorePar
        // change the thresholds too.
        return task_importance_label(task, rate_task(task, 0, 900));
    };
    // The slot "task" makes a breakthrough the core of the plan. A par of 18 or the slot "backup"
    // takes that away again.
    EXPECT_EQ(label(R"({"slot": "task"})"), "核心");
    EXPECT_EQ(label(R"({"slot": "task", "scorePar": 18})"), "重点");
    EXPECT_EQ(label(R"({"slot": "backup"})"), "重点");
}

// A lane that is lost has other words, and keeps them until the player has caught up.
TEST(TaskMetric, ALostLaneIsToldOtherwise) {
    const Json task = parsed(R"({"taskId": "mid_lane_pressure", "representativeMetric": "压线",
        "laneScenario": {"mode": "pressure_now", "currentMetric": "推线", "demotedMetric": "稳补刀"}})");
    TaskMoment moment;
    // Each call stores its record as the previous state, so the next one knows whether the lane
    // was already told as lost.
    auto metric_at = [&](int own_creeps) {
        moment.snapshot = TaskMoment::lane("MID", own_creeps, 50);
        const Json record = build_task_progress(task, moment.tick());
        moment.previous = Json::object({{"tasksById", Json::object({{"mid_lane_pressure", record}})}});
        return std::string(record["representativeMetric"].as_text().value());
    };
    // The opponent has 50 creeps. Being 3 behind changes nothing, 6 behind switches to the demoted
    // metric, and back at 3 behind that metric stays. Only drawing level at 50 lifts it, after
    // which 3 behind is harmless again. The gap between the two limits keeps the text from
    // flickering.
    EXPECT_EQ(metric_at(47), "推线");
    EXPECT_EQ(metric_at(44), "稳补刀");
    EXPECT_EQ(metric_at(47), "稳补刀");
    EXPECT_EQ(metric_at(50), "推线");
    EXPECT_EQ(metric_at(47), "推线");
    moment.time = 179;
    // The player is 20 creeps behind here, but before minute 3 this doesn't count.
    EXPECT_EQ(metric_at(30), "推线") << "too early to tell";
}

TEST(TaskMetric, TheBottomLaneUnlocksAScenarioTogether) {
    const Json task = parsed(R"({"taskId": "adc_x", "laneScenario": {"mode": "level2_all_in", "unlockLevel": 2,
        "demotedMetric": "退", "preUnlockMetric": "等2级", "postUnlockMetric": "开打"}})");
    TaskMoment moment{.snapshot = TaskMoment::lane("BOTTOM", 40, 48)};
    EXPECT_TRUE(is_lane_scenario_demoted(task, moment.tick()));
    // This is the player's own support. With one of the pair at level 1 the scenario is still
    // locked, so being 8 creeps behind no longer demotes it, and the metric names both what to
    // wait for and what follows.
    moment.snapshot.member("allPlayers").item(2).set("level", 1);
    EXPECT_FALSE(is_lane_scenario_demoted(task, moment.tick()));
    EXPECT_EQ(build_task_progress(task, moment.tick())["representativeMetric"], Json("等2级，开打"));
}

TEST(TaskMetric, TheEarlyLaneNamesItsPlanOnce) {
    const Json task = parsed(R"({"taskType": "lane_phase_early", "lanePlan": "push_and_roam"})");
    // The plan's words are appended to the metric, unless the metric already says them. An
    // observing task keeps its metric untouched.
    EXPECT_EQ(final_task_metric(task, "抢二", "active", false), "抢二，线稳再短游");
    EXPECT_EQ(final_task_metric(task, "线稳再短游", "active", false), "线稳再短游");
    EXPECT_EQ(final_task_metric(task, "观察中", "observing", false), "观察中");
}

}
}
