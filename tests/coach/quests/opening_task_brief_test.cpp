/*
 * Checks the short message that opens a phase: what it takes from the plan, how it cleans that up
 * and when it stays silent. The caller passes in the plan and phase told last, and the result is
 * null when there is nothing new or nothing usable to tell.
 */
#include "coach/quests/opening_task_brief.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// Untidy on purpose: padded and blank text, a number among the reasons, mixed spellings of the
// schema version and a word where a list belongs.
const Json plan = parsed(R"({
    "schemaVersion": "quest_plan_v1", "planId": " p1 ", "gameId": 7001, "role": "middle", "locale": "en-US",
    "phaseGroups": [{"phaseId": "early_plan"}],
    "tasksById": {"farm": {"generatedReason": ["", 7, " waves first ", "safe lane", "third"]}},
    "openingTaskBrief": {"schema_version": "quest_opening_task_brief_v1", "text": " Farm to six ",
                         "primaryTaskIds": ["farm"], "timingTaskIds": "none"}})");

TEST(OpeningTaskBrief, SaysWhatMattersAndWhy) {
    // The blank reason and the 7 are skipped, and of the three left the first two are used. The
    // numeric game id becomes empty text, and "none" an empty list.
    EXPECT_EQ(build_quest_opening_brief(plan, {}, 1000),
              parsed(R"({"schemaVersion": "quest_opening_task_brief_update_v1", "locale": "en-US",
                         "source": "quest_plan_v1", "planId": "p1", "gameId": "", "role": "MID",
                         "phaseId": "early_plan", "caption": "Game focus", "reasons": ["waves first", "safe lane"],
                         "text": "Farm to six", "primaryTaskIds": ["farm"], "timingTaskIds": [],
                         "conversionTaskIds": [], "fallbackTaskIds": [], "emittedAtMs": 1000})"));
    const Json late = changed(plan, R"({"phaseGroups": [{"phaseId": "post_laning_plan"}], "locale": null})");
    // Both the plan and the phase differ from those told last, so the brief comes. With the locale
    // gone, the caption is Chinese.
    EXPECT_EQ(build_quest_opening_brief(late, {"p0", "early_plan"}, 0)["caption"], Json("中期重点"));
}

TEST(OpeningTaskBrief, ComesOnceForEachPhaseAndPlan) {
    struct Case {
        const char *name, *changes;
        ToldBrief last;
    };
    // A new plan or a new phase alone isn't enough. The later cases have nothing told before, so
    // their silence is due to the change in the plan.
    const Case cases[] = {
        {"another plan for the same phase", R"({"planId": "p2"})", {"p1", "early_plan"}},
        {"the same plan for another phase", "{}", {"p1", "post_laning_plan"}},
        {"a phase that nobody knows", R"({"phaseGroups": [{"phaseId": "end"}]})", {}},
        {"no tasks after all", R"({"unavailable": {"reason": "quota"}})", {}},
        {"without a name", R"({"planId": " "})", {}},
        {"nothing to say",
         R"({"openingTaskBrief": {"schemaVersion": "quest_opening_task_brief_v1", "text": " "}})",
         {}},
        {"another kind of brief", R"({"openingTaskBrief": {"schemaVersion": "v2", "text": "x"}})", {}},
    };
    for (const Case& c : cases)
        EXPECT_TRUE(build_quest_opening_brief(changed(plan, c.changes), c.last, 0).is_null()) << c.name;
}

}
}
