/*
 * Compares the plans for plain English and Chinese sentences with the expected ones, as parsed
 * JSON, so the order of fields doesn't matter.
 */
#include "service/question_planner.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::service {
namespace {

TEST(QuestionPlanner, UnderstandsPlainWords) {
    struct Case {
        const char *words, *plan;
    };
    // The cases without a question come close to one: "dragging" begins like "dragon", and "nice
    // dragon" names an objective but asks nothing.
    const Case cases[] = {
        {"When is dragon?", R"({"family": "objective_timer", "objective": "dragon"})"},
        {"小龙什么时候刷新", R"({"family": "objective_timer", "objective": "dragon"})"},
        {"大龙还有多久", R"({"family": "objective_timer", "objective": "baron"})"},
        {"how long until the next objective", R"({"family": "objective_timer", "objective": "next"})"},
        {"I was dragging a box when", R"({"family": "not_question"})"},
        {"nice dragon", R"({"family": "not_question"})"},
        {"", R"({"family": "not_question"})"},
    };
    for (const Case& c : cases) EXPECT_EQ(plan_question(c.words), parsed(c.plan)) << c.words;
}

}
}
