/*
 * Checks how the scores of single tasks become the rating of a phase. A task's score is capped at
 * its top threshold before it is added up, and the sum is graded on the added thresholds of the
 * rated tasks. The worst task then limits the overall grade. Beside this the rating splits the
 * tasks by how they are scored and tells which have an outcome yet.
 */
#include "coach/quests/phase_rating.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr const char* thresholds = R"({"s": 40, "a": 30, "b": 20, "c": 10})";

// The changes in "more" are laid over the finished state, so they can replace its fields.
Json rating_of(std::initializer_list<Json::Field> tasks, std::string_view more = "{}") {
    return build_quest_phase_rating(changed(
        Json::object(
            {{"schemaVersion", "quest_runtime_state_v1"}, {"state", "available"}, {"tasksById", Json::object(tasks)}}),
        more));
}
Json task(int points, std::string_view more = "{}") {
    return changed(Json::object({{"rawScore", points}, {"gradeThresholds", parsed(thresholds)}}), more);
}

TEST(PhaseRating, IsAtMostOneGradeBetterThanItsWorstTask) {
    // Task a counts 40 of its 95 and b its full 15, which makes 55. Two sets of thresholds added
    // give 80, 60, 40 and 20, so 55 is a B. The raw sum stays 95 + 15 = 110.
    const Json rating = rating_of({{"a", task(95)}, {"b", task(15)}, {"c", task(90, R"({"scorePar": 0})")}});
    EXPECT_EQ(rating["tasks"].size(), 2u) << "one only guides";
    EXPECT_EQ(rating["tasks"][0]["ratingScore"], Json(40)) << "more doesn't count";
    EXPECT_EQ(rating["tasks"][0]["grade"], Json("S"));
    EXPECT_EQ(rating["tasks"][1]["grade"], Json("C"));
    EXPECT_EQ(rating["overallRawScore"], Json(110));
    EXPECT_EQ(rating["overallRatingScore"], Json(55));
    EXPECT_EQ(rating["gradeScale"], parsed(R"({"s": 80, "a": 60, "b": 40, "c": 20})"));
    EXPECT_EQ(rating["overallScoreGrade"], Json("B"));
    EXPECT_EQ(rating["summary"], Json("前期行为评分：110分（B）"));
    EXPECT_EQ(rating["phaseId"], Json("early_plan"));

    // The sum of 40 + 5 = 45 would earn a B, but 5 is below the lowest threshold, and one grade
    // better than that is a C.
    EXPECT_EQ(rating_of({{"a", task(95)}, {"b", task(5)}})["overallGrade"], Json("C"));
    const std::int64_t most = INT64_MAX;
    const Json endless = Json::object({{"rawScore", most}});
    // The raw sum stops at the largest value instead of overflowing.
    EXPECT_EQ(rating_of({{"a", endless}, {"b", endless}})["overallRawScore"], Json(most));
}

TEST(PhaseRating, SteadyWorkAndResultsAreRatedApart) {
    // A task is steady when its methods are all process or checkpoint, whatever the case and
    // spaces. One method without a mode makes b a result, and so does having no methods in c.
    const Json rating = rating_of(
        {{"a", task(25, R"({"completionMethods": [{"scoringMode": "Process"}, {"scoring_mode": " checkpoint "}]})")},
         {"b", task(10, R"({"completionMethods": [{"scoringMode": "process"}, {}]})")},
         {"c", task(0)}});
    EXPECT_EQ(rating["executionSplit"]["steady"]["taskIds"], Json::array({"a"}));
    EXPECT_EQ(rating["executionSplit"]["steady"]["grade"], Json("B"));
    EXPECT_EQ(rating["executionSplit"]["result"]["taskIds"], Json::array({"b", "c"}));
    EXPECT_TRUE(rating_of({{"b", task(10)}})["executionSplit"]["steady"].is_null());
}

TEST(PhaseRating, SaysWhichTasksHaveAnOutcome) {
    struct Case {
        const char *task, *reason;
    };
    // A status that already tells the reason comes before the pending flag, and the flag must be a
    // real boolean: the text "true" isn't one.
    const Case cases[] = {{R"({"status": "observing", "ratingPending": true})", "runtime_observing"},
                          {R"({"status": "cancelled"})", "runtime_cancelled"},
                          {R"({"status": "unavailable"})", "runtime_unavailable"},
                          {R"({"status": "active", "rating_pending": true})", "rating_pending"},
                          {R"({"status": "active", "ratingPending": "true"})", "recorded_outcome"}};
    for (const Case& c : cases)
        EXPECT_EQ(rating_of({{"a", task(5, c.task)}})["tasks"][0]["assessment"]["reason"], Json(c.reason)) << c.task;

    const Json pending = task(0, R"({"ratingPending": true})");
    auto coverage = [](const Json& rating) { return rating["assessmentCoverage"]["status"]; };
    EXPECT_EQ(coverage(rating_of({{"a", task(0)}, {"b", pending}})), Json("partial"));
    EXPECT_EQ(coverage(rating_of({{"a", pending}, {"b", pending}})), Json("unassessed"));
    EXPECT_EQ(coverage(rating_of({{"a", task(0)}})), Json("complete"));
}

TEST(PhaseRating, NothingIsMadeOfNothing) {
    EXPECT_TRUE(rating_of({}).is_null());
    // Here text does count as a yes, and with its one task merely informational the phase has no
    // rating.
    EXPECT_TRUE(rating_of({{"a", task(50, R"({"informational": "Yes "})")}}).is_null());
    EXPECT_TRUE(rating_of({{"a", task(50)}}, R"({"state": "unavailable"})").is_null());
    EXPECT_TRUE(build_quest_phase_rating({}).is_null());
}

}
}
