/*
 * Follows a custom notice from its fire to its delivery. A fire with a delay is charged at once
 * and queued in the state; a later flush delivers it, keeps it or drops it. The flush gets the
 * rule as it is by then, so what a test changes between the two calls decides the outcome.
 */
#include "coach/reminders/engine/custom_notices.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/spoken_lines.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t moment = 1'000'000;

struct CustomNotices : testing::Test {
    ReminderEngineState state;
    std::vector<Json> notices;
    Json rule = Json::object({{"id", "r"}, {"enabled", true}, {"delaySec", 5}});

    void fire(std::string_view text = "Ward") { rule_delivery_fields(state, rule, text, {moment}, notices); }
    void flush(std::uint64_t after) {
        flush_pending_custom_notices(state, Json::array({rule}), {moment + after}, notices);
    }
};

// The delay runs from the fire: 4999 ms is too early, 5000 is due. The notice lives for 22 seconds
// from its delivery, so it expires at 5000 + 22,000 = 27,000.
TEST_F(CustomNotices, ADelayedOneComesInItsWindow) {
    fire();
    EXPECT_EQ(state.fire_counts["r"], 1u);
    flush(4999);
    EXPECT_TRUE(notices.empty());
    flush(5000);
    ASSERT_EQ(notices.size(), 1u);
    EXPECT_EQ(notices[0]["triggeredAtMs"], Json(moment));
    EXPECT_EQ(notices[0]["scheduledForMs"], Json(moment + 5000));
    EXPECT_EQ(notices[0]["observedAtMs"], Json(moment + 5000));
    EXPECT_EQ(notices[0]["expiresAtMs"], Json(moment + 27'000));
}

TEST_F(CustomNotices, AMissedOneCostsNothing) {
    fire();
    // The fire is registered by hand under the id that the state gave it, as only a registered one
    // can be given back. At 8000 its time is over, and the count returns to 0.
    register_pending_fire(state, std::string(*state.session_fires[0]["fireId"].as_text()),
                          {.rule_id = "r", .fired_ms = moment, .until_ms = moment + 8000});
    flush(8000);
    EXPECT_TRUE(notices.empty());
    EXPECT_EQ(state.fire_counts["r"], 0u);
}

TEST_F(CustomNotices, OnesOfAPhaseWaitForItsOwnPass) {
    state.current_phase = "Reconnect";
    rule_delivery_fields(state, rule, "Ready?", {.now_ms = moment, .is_phase = true}, notices);
    // An ordinary pass must leave it in the queue while its phase lasts. Once the phase has
    // changed, the same call removes it unsaid.
    flush(5000);
    EXPECT_EQ(state.delayed_deliveries.size(), 1u);
    state.current_phase = "InProgress";
    flush(5000);
    EXPECT_TRUE(state.delayed_deliveries.empty()) << "it is over";
    EXPECT_TRUE(notices.empty());
}

TEST_F(CustomNotices, AnEditedRuleNeverDeliversTheOld) {
    fire();
    rule.set("text", "new");
    flush(5000);
    EXPECT_TRUE(notices.empty());
    EXPECT_TRUE(state.delayed_deliveries.empty());
}

TEST_F(CustomNotices, WhatWasJustSaidIsOnlyShown) {
    rule.set("_packDeckId", "deck");
    const Json other = Json::object({{"id", "other"}, {"_packDeckId", "deck2"}});
    // Another deck says nearly the same a second before the delivery; only the exclamation mark
    // differs.
    remember_spoken_line(state, other, "Ward the river now", {.now_ms = moment + 4000});
    fire("Ward the river now!");
    flush(5000);
    EXPECT_TRUE(notices.empty()) << "nothing would be left of it";
    // With a capsule there is something to show, so the notice comes, but mute, and a mute one
    // isn't remembered as spoken.
    rule.set("capsule", Json::object());
    fire("Ward the river now!");
    flush(5000);
    ASSERT_EQ(notices.size(), 1u);
    EXPECT_EQ(notices[0]["speak"], Json(false));
    EXPECT_EQ(state.spoken_lines.size(), 1u);

    state.spoken_lines.clear();
    fire("Ward the river now!");
    flush(5000);
    ASSERT_EQ(state.spoken_lines.size(), 1u) << "what was delayed counts when it is spoken";
    EXPECT_EQ(state.spoken_lines[0].fired_ms, moment) << "and is known by its fire";
}

TEST_F(CustomNotices, ASentenceOfATeachingTextHasItsOwnTime) {
    rule.erase("delaySec");
    rule.set("sourceSentence", 3);
    const std::string sentence(60, 'a');
    rule.set("sourceText", sentence);
    fire(sentence);
    // Only a text equal to sourceText is delivered as the sentence. This one isn't, so its notice
    // lacks sourceSentence.
    fire("short");
    ASSERT_EQ(notices.size(), 2u);
    EXPECT_EQ(notices[0]["startBeforeMs"], Json(moment + 15'000));
    EXPECT_EQ(notices[0]["expiresAtMs"], Json(moment + 45'000));
    EXPECT_FALSE(notices[1].contains("sourceSentence"));
}

}
}
