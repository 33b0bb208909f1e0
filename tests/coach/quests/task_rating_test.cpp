/*
 * Checks how points become a grade. A task's id, type, slot, difficulty and par give the
 * thresholds and the time from which it can be judged; rate_task combines these with the points
 * and the game time, and several tasks together are capped by the worst of them. Most tests are
 * tables whose neighbouring rows differ in one thing, which shows what takes precedence over what.
 */
#include "coach/quests/task_rating.hpp"
#include <gtest/gtest.h>
#include "coach/quests/completion_methods.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(QuestGrades, GoByTheThresholdsThatCanBeRead) {
    const Json usual = parsed(R"({"s": 40, "a": 30, "b": 20, "c": 10})"), upper = parsed(R"({"S": 40, "A": 30})"),
               only_a = parsed(R"({"a": 30, "s": "40"})");
    EXPECT_EQ(grade_for_score(25, usual), "B");
    EXPECT_EQ(grade_for_score(-1, usual), "D");
    EXPECT_EQ(grade_for_score(40, upper), "S");
    // The S threshold is the text "40", which is not read as a number. That grade is then out of
    // reach, and even 100 points give an A.
    EXPECT_EQ(grade_for_score(100, only_a), "A");
    EXPECT_EQ(next_grade_gap(25, usual)->grade, "A");
    // A score below 0 counts as 0 here, so 10 points are missing to C and not 15.
    EXPECT_EQ(next_grade_gap(-5, usual)->missing_points, 10);
    EXPECT_FALSE(next_grade_gap(40, usual));
}

TEST(QuestGrades, SeveralTasksAreOneGradeAboveTheWorstAtMost) {
    // Ranks go from 0 for D to 4 for S. With 2 as the worst, S is cut to A, and with 0, A is cut
    // to C. The cap never lifts a grade, so B stays B beside a rank of 4, and without ranks there
    // is no cap.
    const std::int64_t mixed[] = {2, 4}, poor[] = {0}, good[] = {4};
    EXPECT_EQ(cap_overall_grade("S", mixed), "A");
    EXPECT_EQ(cap_overall_grade("A", poor), "C");
    EXPECT_EQ(cap_overall_grade("B", good), "B");
    EXPECT_EQ(cap_overall_grade("S", {}), "S");
}

TEST(QuestGrades, SomeTasksOnlyGuide) {
    struct Case {
        const char* task;
        bool expected;
    };
    // Text is trimmed and compared without regard to case. An explicit false under the first name
    // wins over a true under the second. A par of 0 or 0.4 makes a task a mere guide, even where
    // informational is 0.
    const Case cases[] = {
        {R"({"informational": "Yes "})", true},
        {R"({"informational": false, "isInformational": true})", false},
        {R"({"informational": 0, "scorePar": 0})", true},
        {R"({"scorePar": "12"})", false},
        {R"({"scorePar": 0.4})", true},
        {R"({"grade_cap_mode": "INFORMATIONAL"})", true},
        {"{}", false},
    };
    for (const Case& c : cases) EXPECT_EQ(is_informational_task(parsed(c.task)), c.expected) << c.task;
}

TEST(CompletionMethods, HavePointsAndConfidenceOfTheirOwnOrTheUsual) {
    struct Case {
        const char *id, *method;
        std::optional<std::int64_t> expected;
    };
    // A known id has its usual points, which outweigh a plain "points": kill_enemy_jungle gives 12
    // and not 3. For an unknown id scorePoints comes before points. It may be text, whereas points
    // as text are not read and leave no result.
    const Case cases[] = {
        {"kill_enemy_jungle", R"({"points": 3})", 12},
        {"roam_kill_top", "{}", 10},
        {"jungle_level_even_14", "{}", 8},
        {"x", R"({"points": 7})", 7},
        {"x", R"({"scorePoints": "4", "points": 7})", 4},
        {"x", R"({"points": "7"})", {}},
    };
    for (const Case& c : cases) {
        // The other method stands first and has 99 points, so a lookup that took the first entry
        // instead of the matching id would show up at once.
        Json task = parsed(R"({"completion_methods": [{"id": "other", "scorePoints": 99}]})");
        Json method = parsed(c.method);
        method.set("id", c.id);
        task.member("completion_methods").push(std::move(method));
        EXPECT_EQ(method_score_points(task, c.id), c.expected) << c.id << c.method;
    }
    EXPECT_EQ(method_confidence_label(parsed(R"({"completionMethods": [{"id": "m", "confidence": "High"}]})"), "m"),
              "high");
    // There is no task here at all; the id alone is enough for the usual confidence.
    EXPECT_EQ(method_confidence_label({}, "jungle_cs_proxy_lead_8"), "medium");
}

TEST(TaskRating, DerivesWhatAGradeTakes) {
    struct Case {
        const char *task, *thresholds;
    };
    // The par is what an A takes: 18 by default, with 23, 13 and 7 around it. A par of 1 shows
    // that no threshold falls below 1. The par given for early_resources is ignored in favour of
    // fixed thresholds. Written thresholds are used only as an object that has some in it, and a
    // par of 0 leaves none.
    const Case cases[] = {
        {"{}", "23 18 13 7"},
        {R"({"scorePar": 1})", "1 1 1 1"},
        {R"({"taskId": "no_low_quality_death"})", "12 10 7 4"},
        {R"({"taskId": "safe_scaling"})", "10 10 7 4"},
        {R"({"taskId": "jungle_carry_economy", "difficulty": "硬核"})", "38 30 22 14"},
        {R"({"taskId": "early_resources", "scorePar": 99})", "30 20 10 5"},
        {R"({"taskType": "lane_breakthrough", "slot": "task"})", "38 30 21 12"},
        {R"({"gradeThresholds": {"s": 9, "a": 8, "b": 7, "c": 6}})", "9 8 7 6"},
        // Nothing could ever reach a grade by these.
        {R"({"gradeThresholds": [40, 30, 20, 10]})", "23 18 13 7"},
        {R"({"gradeThresholds": {}})", "23 18 13 7"},
        {R"({"scorePar": 0})", "- - - -"},
    };
    for (const Case& c : cases) {
        // 900 lies after the latest start in the table of the next test, so no row is still
        // waiting.
        const TaskRating rating = rate_task(parsed(c.task), 0, 900);
        std::string thresholds;
        for (const char* key : {"s", "a", "b", "c"}) {
            const auto value = threshold_value(rating.thresholds, key);
            thresholds += (thresholds.empty() ? "" : " ") + (value ? std::to_string(*value) : "-");
        }
        EXPECT_EQ(thresholds, c.thresholds) << c.task;
    }
}

TEST(TaskRating, WaitsUntilATaskCanBeJudged) {
    struct Case {
        const char *id, *type;
        double starts;
    };
    // The id goes before the type: no_low_quality_death is judged from 180, while another
    // risk_control task waits until 840. The same holds for the duo and jungle economy rows, where
    // a known id starts at 180 and "x" at 480.
    const Case cases[] = {
        {"top_not_behind", "", 180},    {"adc_not_behind", "duo_economy", 180},
        {"x", "duo_economy", 480},      {"no_low_quality_death", "risk_control", 180},
        {"safe_scaling", "", 840},      {"x", "risk_control", 840},
        {"x", "level_spike_gank", 360}, {"jungle_carry_economy", "jungle_economy", 180},
        {"x", "jungle_economy", 480},   {"early_resources", "", 0},
    };
    for (const Case& c : cases) {
        const Json task = Json::object({{"taskId", c.id}, {"taskType", c.type}});
        // A start of 0 has no second before it that could be checked.
        if (c.starts > 0) {
            EXPECT_EQ(rate_task(task, 0, c.starts - 1).grade(), "pending") << c.id << c.type;
        }
        // The start itself already counts: one second earlier the grade is pending, and now 0
        // points are a D.
        EXPECT_EQ(rate_task(task, 0, c.starts).grade(), "D") << c.id << c.type;
    }
}

TEST(TaskRating, PointsBeyondTheTargetCountNoMore) {
    const TaskRating done = rate_task(parsed(R"({"taskId": "early_resources"})"), 50, 900);
    // The target is the S threshold of 30, and the other 20 points are cut off.
    EXPECT_EQ(done.rating_score(), 30);
    EXPECT_TRUE(done.is_completed());
    EXPECT_FALSE(done.next);
    // 50 points are far above the 10 that an S takes here, but at 100 seconds the task is not
    // judged until 840 and can't be completed.
    EXPECT_FALSE(rate_task(parsed(R"({"taskId": "safe_scaling"})"), 50, 100).is_completed()) << "not judged yet";
}

}
}
