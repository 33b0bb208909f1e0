/*
 * Checks what a fire costs a rule, and when that is given back. Each fire is charged to the count
 * and the last time and stays pending until a receipt, a release or its expiry settles it. The
 * later tests cover the gap between spoken lines, what an edited or removed rule leaves behind,
 * and the conditions under which the voice accepts a notice.
 */
#include "coach/reminders/engine/delivery_limits.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/engine/current_rules.hpp"
#include "coach/reminders/engine/notice_acceptance.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {
namespace {

struct Delivery : testing::Test {
    ReminderEngineState state;
    Delivery() {
        state.game_id = "7";
        state.last_role = "MID";
    }
    // As the engine does when a rule fires
    Json fire(std::string id, std::uint64_t at, std::uint64_t cooldown = 30'000) {
        PendingFire fire{.rule_id = "r",
                         .rule_text = "{}",
                         .fired_ms = at,
                         .cooldown_ms = cooldown,
                         .until_ms = at + 22'000,
                         .event_key = "notice:r:" + id};
        // The earlier time has to be kept before the next line overwrites it, since a release goes
        // back to it. Without an earlier one the field stays empty, and a release then erases the
        // entry.
        if (state.last_fire_ms.contains("r")) fire.previous_fire_ms = state.last_fire_ms["r"];
        state.last_fire_ms["r"] = at;
        ++state.fire_counts["r"];
        register_pending_fire(state, id, fire);
        return Json::object({{"gameId", "7"}, {"fireId", id}, {"ruleId", "r"}, {"eventKey", *fire.event_key}});
    }
    static Json receipt(const Json& notice, std::string_view phase, std::string_view reason = "",
                        std::string_view role = "MID") {
        const std::string_view key = notice["eventKey"].as_text().value();
        // The semantic key carries game, role and event key, such as 7:MID:notice:r:b. Another
        // role in it makes the receipt one for somebody else.
        return Json::object({{"gameId", "7"},
                             {"phase", phase},
                             {"reason", reason},
                             {"receiptId", key},
                             {"semanticKey", fmt::format("7:{}:{}", role, key)}});
    }
};

TEST_F(Delivery, WhatWasNotHeardCostsNothing) {
    const Json a = fire("a", 1000), b = fire("b", 40'000);
    record_delivery_skip(state, receipt(b, "skipped", "", "TOP"));
    EXPECT_EQ(state.fire_counts["r"], 2u) << "of another role";
    // Two receipts for one fire: the first takes the count from 2 to 1 and the time back to that
    // of a, the second finds nothing left to give back.
    record_delivery_skip(state, receipt(b, "failed"));
    record_delivery_skip(state, receipt(b, "skipped"));
    EXPECT_EQ(state.fire_counts["r"], 1u) << "given back once";
    EXPECT_EQ(state.last_fire_ms["r"], 1000u);
    release_notice_fire(state, a);
    EXPECT_FALSE(state.last_fire_ms.contains("r")) << "it may fire at once";

    // A receipt that comes after the release charges the fire again, from 0 to 1, and the time is
    // now when it was heard, not when it fired.
    record_delivery_receipt(state, b, 41'000);
    EXPECT_EQ(state.fire_counts["r"], 1u) << "heard after all";
    EXPECT_EQ(state.last_fire_ms["r"], 41'000u);
}

// Fire a remembers 5 and b remembers 1000. When a goes first, b must take over the 5, or its own
// release would lead back to a fire that no longer counts.
TEST_F(Delivery, BothReleasedInEitherOrderLeadBackToTheStart) {
    state.last_fire_ms["r"] = 5;
    const Json a = fire("a", 1000), b = fire("b", 40'000);
    release_notice_fire(state, a);
    EXPECT_EQ(state.last_fire_ms["r"], 40'000u);
    release_notice_fire(state, b);
    EXPECT_EQ(state.last_fire_ms["r"], 5u);
}

TEST_F(Delivery, AnExpiredFireStaysCharged) {
    fire("a", 1000);
    // It ends at 1000 + 22,000 = 23,000 and is kept for 3000 more, so 26,000 is the first moment
    // at which it goes. Silence is no proof that it went unheard, so the count stays.
    release_expired_pending_fires(state, 25'999);
    EXPECT_EQ(state.pending_fires.size(), 1u) << "three seconds for receipts";
    release_expired_pending_fires(state, 26'000);
    EXPECT_TRUE(state.pending_fires.empty());
    EXPECT_EQ(state.fire_counts["r"], 1u);
}

TEST_F(Delivery, ARuleDoesNotSpeakAgainWithinItsCooldown) {
    record_delivery_receipt(state, fire("a", 1000), 2000);
    const Json b = fire("b", 20'000);
    // The cooldown of 30,000 runs from when the first was heard, 2000, and not from its fire at
    // 1000, so speech is allowed from 32,000 on.
    EXPECT_FALSE(speech_gap_allows(state, b, 31'999));
    EXPECT_TRUE(speech_gap_allows(state, b, 32'000));
    // A fire that the state doesn't know is not held back.
    EXPECT_TRUE(speech_gap_allows(state, Json::object({{"fireId", "gone"}}), 2000));
}

TEST_F(Delivery, AnEditedRuleBeginsAnew) {
    const Json rule = Json::object({{"id", "r"}, {"enabled", true}});
    state.rule_texts["r"] = rule.to_text();
    state.value_memory["r:0"] = true;
    // The stored text equals that of the rule, so its memory survives. Any other text, as below,
    // clears both memory and count.
    reconcile_rule_state(state, Json::array({rule}));
    EXPECT_TRUE(state.value_memory.contains("r:0"));
    fire("a", 1000);
    Json edited = rule;
    edited.set("text", "new");
    reconcile_rule_state(state, Json::array({edited}));
    EXPECT_TRUE(state.value_memory.empty());
    EXPECT_EQ(state.fire_counts["r"], 0u);
}

TEST_F(Delivery, ARuleThatWasAwayHasNoCooldown) {
    record_delivery_receipt(state, fire("a", 1000), 2000);
    // An empty set takes the rule away, and with it both times from which a cooldown could be
    // counted.
    take_reminder_rules(state, Json::array());
    EXPECT_TRUE(state.last_fire_ms.empty());
    EXPECT_TRUE(state.last_speech.empty());
}

TEST_F(Delivery, OnlyAFreshGenuineNoticeIsAccepted) {
    constexpr std::uint64_t seen = 1'000'000;
    state.last_now_ms = seen;
    const Json notice = notice_record(
        state, {.kind = "custom", .key_part = "r1", .text = "Ward", .observed_at_ms = seen, .lives_ms = 22'000});
    EXPECT_EQ(notice["eventKey"], Json("notice:r1:1"));
    EXPECT_EQ(notice["displayExpiresAtMs"], Json(seen + 10'000));
    EXPECT_EQ(reminder_voice_accepts(state, notice, seen + 2999), "ok");
    EXPECT_EQ(reminder_voice_accepts(state, notice, seen + 3000), "accepts:observer_stale");
    // Changes one field of a copy and asks at the moment of observation, so that field alone
    // explains the answer.
    auto changed = [&](std::string_view key, Json value) {
        Json other = notice;
        other.set(key, std::move(value));
        return reminder_voice_accepts(state, other, seen);
    };
    EXPECT_EQ(changed("speech", Json::object()), "accepts:known_proof");
    EXPECT_EQ(changed("role", "TOP"), "accepts:role");
    EXPECT_EQ(changed("gameId", "8"), "accepts:game");
    // The end doesn't belong to the lifetime: a notice that expires now has expired.
    EXPECT_EQ(changed("expiresAtMs", seen), "accepts:expired");
    EXPECT_EQ(changed("resourceEvidence", Json::array()), "accepts:resource_evidence");
    EXPECT_EQ(changed("observedAtMs", static_cast<double>(seen)), "ok") << "the same number";
    prune_notice_memory(state, seen + 22'000);
    EXPECT_TRUE(state.notice_memory.empty());
}

}
}
