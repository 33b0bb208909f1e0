/*
 * Checks which source lights up a quest task, and how a status becomes a light entry and then a
 * payload. For a task, the selected jungle verdict comes first if it concerns that task, then the
 * resource decision, and last a light made from the task's own status. The remaining checks cover
 * the fields a status does not speak of and which roles may have a light at all.
 */
#include "coach/guidance/status_light.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(StatusLight, OfATaskComesFromTheFirstWhoKnows) {
    // Tone and color disagree on purpose: the expected light is "go", so the green color outweighs
    // the muted tone. The lane is given in Chinese and must still match a task key that starts
    // with "bot".
    constexpr const char* gank =
        R"({"selected": {"kind": "gank_commit", "lane": "下路", "tone": "muted", "color": "green",
        "label": "L", "reasons": [], "reason": "x"}})";
    // Has both a selected verdict and a resource decision with different tones, so "danger" proves
    // that the verdict goes first. Without a label the short text is used.
    constexpr const char* objective = R"({"selected": {"kind": "objective_commit", "tone": "danger", "short": "S"},
        "resourceDecision": {"copyId": "c", "situation": "s", "options": ["a", "b"], "tone": "go"}})";
    constexpr const char* decision =
        R"({"resourceDecision": {"copyId": "c", "situation": "s", "options": ["a", "b"], "tone": "go"}})";
    struct Case {
        const char* name;
        QuestTaskLight task;
        const char* state;
        std::string_view tone, label, source;
    };
    // A verdict counts only for a fitting task: the bot gank does not light a top task, nor a
    // resource plan. In the fallback an own label wins over the wording for the status, and
    // is_muted changes the tone of an active task from "stable" to "muted" while its label stays.
    const Case cases[] = {
        {"its lane", {.key = "bot_x", .status = "active", .label = "T"}, gank, "go", "L", "jungle_live_verdict"},
        {"another lane",
         {.key = "x", .lane = "top", .status = "active", .label = "T"},
         gank,
         "stable",
         "T",
         "task_runtime_fallback"},
        {"an objective", {.key = "first_dragon"}, objective, "danger", "S", "jungle_live_verdict"},
        {"a gank is no objective",
         {.key = "x", .kind = "resource_plan", .status = "observing"},
         gank,
         "prepare",
         "观察中",
         "task_runtime_fallback"},
        {"the decision",
         {.key = "x", .kind = "resource_plan"},
         decision,
         "go",
         "s",
         "jungle_live_state.resource_decision"},
        {"planned",
         {.key = "x", .kind = "level_spike_gank", .status = "completed"},
         "{}",
         "muted",
         "计划中",
         "task_runtime_fallback"},
        {"failed",
         {.key = "x", .kind = "level_spike_gank", .status = "failed"},
         "{}",
         "danger",
         "不可用",
         "task_runtime_fallback"},
        {"muted",
         {.key = "x", .status = "active", .label = "T", .is_muted = true},
         "{}",
         "muted",
         "T",
         "task_runtime_fallback"},
    };
    for (const Case& c : cases) {
        const Json light = status_light_lane_keys(c.task, parsed(c.state), {});
        EXPECT_EQ(light["tone"], Json(c.tone)) << c.name;
        EXPECT_EQ(light["label"], Json(c.label)) << c.name;
        EXPECT_EQ(light["source"], Json(c.source)) << c.name;
    }
}

TEST(StatusLight, OfAnEntryLeavesOutWhatItIsNotAbout) {
    // The low_health state key alone yields the kind "survival"; the 7 comes back as at_ms.
    const auto entry = build_status_light_entry(parsed(R"({"stateKey": "low_health", "tone": "danger"})"), 7, 60);
    const Json light = build_status_light_payload(*entry);
    EXPECT_EQ(light["kind"], Json("survival"));
    // Unknown details must read as null, not as empty text.
    EXPECT_TRUE(light["lane"].is_null() && light["verificationOutcome"].is_null() && light["copyId"].is_null());
    EXPECT_EQ(light["at_ms"], Json(7));

    EXPECT_TRUE(status_light_eligible(parsed(R"({"role": "mid"})")));
    // A utility player qualifies through the source of the status. The gank state key in the next
    // check does not help, and neither does an empty status.
    EXPECT_TRUE(status_light_eligible(parsed(R"({"role": "utility", "source": "native_support_status"})")));
    EXPECT_FALSE(status_light_eligible(parsed(R"({"role": "utility", "stateKey": "gank_window_go_top"})")));
    EXPECT_FALSE(status_light_eligible({}));
}

}
}
