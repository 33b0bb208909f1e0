/*
 * Checks how a coach's lane ratings and a quest plan's active tasks merge into one bias per lane.
 * The ratings are read alone and then with the tasks, so the difference between the two results is
 * what the tasks add.
 */
#include "coach/jungle/lane_plan_reader.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(LanePlanReader, TheCoachsPlanRatesLanesAndTasksAddToThem) {
    // Bot is named twice and ends up with the countergank of the second entry, so spaces, capitals
    // and the spelling "bottom" must not matter.
    const Json coach_plan = parsed(R"({"profile": {"schema_version": "jungle_lane_candidate_matrix_v1",
        "best_default_lane": {"lane": "Middle"}, "avoidDefaultLane": {"lane": "top"},
        "candidates": [
            {"lane": "bot", "action": "go_gank"}, {"lane": "jungle", "action": "go_gank"},
            {"targetLane": "bottom", "recommendedAction": " Hover_Countergank ", "static_setup_score": 66.0},
            {"lane": "mid", "action": "go_gank", "staticSetupScore": 70, "route_cost_score": 30},
            {"lane": "top", "action": "skip_and_clear", "route_cost_score": 80}]}})");
    const Json quest_plan = parsed(R"({"schemaVersion": "quest_plan_v1",
        "phaseGroups": [{"activeTaskIds": ["bot_farm", "bot_breakthrough", "t3"]}],
        "tasksById": {"t3": {"taskType": "lane_breakthrough", "targetLane": "top"}}})");
    const JunglePlanLaneBias rated = build_jungle_plan_lane_bias(coach_plan, {});
    EXPECT_EQ(rated.best_default_lane, "mid");
    EXPECT_EQ(rated.avoid_default_lane, "top");
    EXPECT_EQ(rated.entries.at("mid").score_modifier, 15);
    EXPECT_EQ(rated.entries.at("bot").score_modifier, 4);
    EXPECT_EQ(rated.entries.at("top").score_modifier, -20);

    // A breakthrough task adds five: top goes from -20 to -15, and bot from 4 to 9, once only
    // though two task ids name it. Top's skip also becomes go_gank.
    const JunglePlanLaneBias both = build_jungle_plan_lane_bias(coach_plan, quest_plan);
    const JunglePlanLaneEntry &top = both.entries.at("top"), &bot = both.entries.at("bot");
    EXPECT_EQ(top.action, "go_gank");
    EXPECT_EQ(top.route_cost_score, 52);
    EXPECT_EQ(top.score_modifier, -15);
    EXPECT_EQ(top.source, "coach_plan.lane_candidate_matrix+quest_plan.active_lane_task#2");
    EXPECT_TRUE(bot.favors_countergank()) << "a task doesn't change that";
    EXPECT_EQ(bot.score_modifier, 9);

    EXPECT_TRUE(build_jungle_plan_lane_bias({}, quest_plan).available);
    // Valid JSON without a plan leaves the bias unavailable.
    EXPECT_FALSE(build_jungle_plan_lane_bias({}, parsed("[1]")).available);
}

}
}
