/*
 * Checks two decisions behind advice for level 6: whether a strategy is called for at all, and
 * which champion it is about. The first looks for a mention in the coach's plan and otherwise for
 * the champion on a list kept by role. The second goes through the live player, the lanes and the
 * match context, and takes the first name it finds.
 */
#include "coach/advice/level_six.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(LevelSix, ThePlanOrTheChampionAsksForAStrategy) {
    struct Case {
        const char *role, *champion, *plan, *sources, *reason;
    };
    // A plan must be definite to count: "level_spike" without the 6 is not enough, and a sentence
    // about level 6 has to name the player's champion, in whatever case. The list depends on the
    // role, so Vi is on it in the jungle but not in mid.
    const Case cases[] = {
        {"support", "Thresh", "{}", "[]", "no_strong6_source"},
        {"SUPPORT", "Thresh", R"({"focus": "等大招再开"})", R"(["coachPlan.focus"])", "existing_knowledge_source"},
        {"SUPPORT", "Thresh", R"({"live_focus": ["LEVEL_SPIKE at 6"]})", R"(["coachPlan.liveFocus"])",
         "existing_knowledge_source"},
        {"SUPPORT", "Thresh", R"({"live_focus": ["level_spike"]})", "[]", "no_strong6_source"},
        {"SUPPORT", "Thresh", R"({"enemy": "Syndra waits for level 6"})", "[]", "no_strong6_source"},
        {"SUPPORT", "Thresh", R"({"own": "THRESH waits for level 6"})", R"(["coachPlan"])",
         "existing_knowledge_source"},
        {"MID", "Vi", "{}", "[]", "no_strong6_source"},
        {"JUNGLE", "Vi", "{}", "[]", "strong6_whitelist:jungle_transform"},
        {"TOP", "Malphite", "{}", "[]", "strong6_whitelist:lane_or_pick"},
        {"ADC", "暗夜猎手 霞", "{}", "[]", "strong6_whitelist:adc_transform"},
    };
    const Json none;
    for (const Case& c : cases) {
        const Json plan = parsed(c.plan);
        const Json answer = level6_strategy_eligibility(match_role_named(c.role), c.champion, {none, plan, none, none});
        EXPECT_EQ(answer["sources"], parsed(c.sources)) << c.champion << c.plan;
        EXPECT_EQ(answer["reason"], Json(c.reason)) << c.champion << c.plan;
        // `enabled` is derived from the reason: every reason but `no_strong6_source` turns the
        // strategy on.
        EXPECT_EQ(answer["enabled"], Json(std::string_view(c.reason) != "no_strong6_source"));
    }
}

TEST(LevelSix, AStrategyIsAboutThePlayersOwnChampion) {
    struct Case {
        const char *context, *player, *champion;
    };
    // The live player's champion beats the lanes and comes back in lower case, while names from
    // the context keep their case and lose outer blanks.
    const Case cases[] = {
        {R"({"myLaneAssignments": {"SUPPORT": "Lulu"}})", R"({"championName": "Thresh"})", "thresh"},
        {R"({"myLaneAssignments": {"SUPPORT": " Lulu "}})", "{}", "Lulu"},
        {R"({"myLaneAssignments": {"SUPPORT": {"championId": 117, "name": "Lulu"}}})", "{}", "Lulu"},
        {R"({"myLaneAssignments": {"MID": "Ahri"}, "matchContext": {"focus": {"name": "Nami"}}})", "{}", "Nami"},
        {"{}", "{}", ""},
    };
    for (const Case& c : cases) {
        // The shared riotId makes this entry the active player; without it the championName would
        // not be found.
        const LiveMatch match = live_match(
            Json::object({{"activePlayer", parsed(R"({"riotId": "Me#1"})")},
                          {"allPlayers", Json::array({changed(parsed(c.player), R"({"riotId": "Me#1"})")})}}));
        EXPECT_EQ(strategy_focus_champion(MatchRole::support, match, parsed(c.context)), c.champion);
    }
}

}
}
