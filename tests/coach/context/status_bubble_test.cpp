/*
 * Checks how status bubbles are read: the action and lane implied by a state key, the light entry
 * built from a bubble, and the lookup of bubbles and role decisions under more than one name. The
 * helpers work on loosely typed JSON, so wrong types and empty strings are part of what is tested.
 */
#include "coach/context/status_bubble.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(StatusBubble, TheStateTellsActionAndLane) {
    struct Case {
        const char *state, *action, *lane;
    };
    // "mid_lane_top_side" gives top although mid comes first in the text, so lanes are not picked
    // by position. The last two rows differ by one letter: objective_resource_risk must match as a
    // whole, not as a prefix.
    const Case cases[] = {
        {"gank_window_go_mid", "gank_commit", "mid"},
        {"gank_window_rescue_pending_bot", "gank_verify", "bot"},
        {"gank_window_rescue_go_bot_late", "gank_commit", "bot"},
        {"gank_window_counter_top", "countergank", "top"},
        {"gank_window_skip", "gank_skip", ""},
        {"top_status_push_top", "top_action", "top"},
        {"mid_lane_top_side", "unknown", "top"},
        {"low_health", "survival", ""},
        {"objective_resource_risk", "objective_risk", ""},
        {"objective_resource_risky", "unknown", ""},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(gank_action_of_state_key(c.state), c.action) << c.state;
        EXPECT_EQ(detect_lane_in_text(c.state), c.lane) << c.state;
    }
}

TEST(StatusBubble, ALightEntryNeedsAState) {
    const auto entry = build_status_light_entry(
        parsed(
            R"({"state_key": " low_health ", "tone": 3, "label": " a ", "evidence": {"verification_outcome": " kept "}})"),
        7, 60.5);
    ASSERT_TRUE(entry);
    EXPECT_EQ(entry->state_key, "low_health");
    EXPECT_EQ(entry->action, "survival");
    // The tone was the number 3, and a value that is not text is treated as absent.
    EXPECT_EQ(entry->tone, "");
    EXPECT_EQ(entry->label, "a");
    // Unlike the state key and the label, the outcome keeps its outer spaces.
    EXPECT_EQ(entry->verification_outcome, " kept ");
    EXPECT_EQ(entry->taken_at_ms, 7u);
    // The camelCase key wins by being present, so its empty value leaves the entry without a state
    // although state_key is filled.
    EXPECT_FALSE(build_status_light_entry(parsed(R"({"stateKey": "", "state_key": "low_health"})"), 7, 60.5));
    EXPECT_FALSE(build_status_light_entry({}, 7, 60.5));
}

TEST(StatusBubble, IsFoundUnderBothNames) {
    EXPECT_EQ(status_state_key(parsed(R"({"status_bubble": {"stateKey": "a"}})")), "a");
    EXPECT_EQ(status_state_key(parsed(R"({"statusBubble": null, "status_bubble": {"stateKey": "a"}})")), "");
    // Here a first name holding something other than an object is passed over for the next one,
    // whereas a null statusBubble above still hides status_bubble.
    EXPECT_EQ(role_decision_of(parsed(R"({"roleDecision": 1, "topDecision": {"action": "x"}})"))["action"], Json("x"));
    EXPECT_TRUE(role_decision_of(parsed(R"({"roleDecision": []})")).is_null());
}

}
}
