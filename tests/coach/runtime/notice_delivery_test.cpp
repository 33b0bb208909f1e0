/*
 * Sends fired notices through deliver_fired_notice and checks two results: the cards that go out
 * and whether the rule stays charged for the firing. fired prepares the reminder state as a firing
 * leaves it, with the notice remembered, the count at 1 and a pending fire; deliver hands the
 * notice over and collects the cards from the news. A charge that falls back to 0 means that the
 * firing was given back, so the rule lost nothing. The last test checks the time limit for jungle
 * calls by itself.
 */
#include "coach/runtime/notice_delivery.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/runtime/running_coach.hpp"

namespace tarnivel::coach {
namespace {

using testing::IsEmpty;

struct NoticeDelivery : testing::Test {
    RunningCoach coach;
    // Fixed when the test starts. Advancing the clock therefore ages a notice that was made
    // earlier.
    const std::uint64_t now = coach.clock.unix_ms_u64();
    Json rules = Json::array();

    NoticeDelivery() {
        auto state = coach.live.lock();
        // Game and role must agree with the semantic key of the skip receipt below, which reads
        // "7:MID:" and then the event key.
        state->reminders->game_id = "7";
        state->reminders->last_role = "MID";
        state->reminders->last_now_ms = now;
    }

    // A fired notice of the opening card, whose rule has been charged
    Json fired(std::string_view changes = "{}") {
        const auto state = coach.live.lock();
        ReminderEngineState& reminders = *state->reminders;
        Json notice = notice_record(reminders, {.kind = "opening",
                                                .key_part = "r1",
                                                .text = "Ward now.",
                                                .observed_at_ms = now,
                                                .game_time = 600,
                                                .lives_ms = 22'000});
        notice.set("ruleId", "r1");
        const std::string fire_id(text_of(notice["eventKey"]));
        notice.set("fireId", fire_id);
        // Applied after the rule and fire ids are set and before the notice is remembered, so the
        // state and the caller see the same notice.
        notice = changed(std::move(notice), changes);
        remember_notice(reminders, notice);
        // Set, not added to, so that each notice starts from the same charge however many came
        // before it.
        reminders.fire_counts["r1"] = 1;
        // Ties the event key to the rule; without this entry a failed delivery couldn't tell whose
        // charge to give back.
        register_pending_fire(reminders, fire_id,
                              {.rule_id = "r1", .fired_ms = now, .until_ms = now + 60'000, .event_key = fire_id});
        return notice;
    }

    // The cards that windows and local clients were given
    std::vector<Json> deliver(const Json& notice, bool live_bubbles = true) {
        deliver_fired_notice(coach.services, coach.live, coach.tick(),
                             {.rules = rules, .live_bubbles = live_bubbles, .is_english = true}, notice);
        std::vector<Json> cards;
        for (const std::string& line : coach.news())
            if (line.starts_with("live-guidance-update ")) cards.push_back(parsed(line.substr(line.find(' ') + 1)));
        return cards;
    }
    std::uint64_t charged() { return coach.live.lock()->reminders->fire_counts["r1"]; }
};

TEST_F(NoticeDelivery, IsShownWithTheTextOfItsRule) {
    rules = parsed(R"([{"id": "r1", "teachingSubtitle": "Ward the river."}])");
    const std::vector<Json> cards = deliver(fired());
    ASSERT_EQ(cards.size(), 1u);
    EXPECT_EQ(cards[0]["displayMode"], Json("coach_notice"));
    // The rule's subtitle is what the card shows, while the decision inside it keeps the words
    // that were fired.
    EXPECT_EQ(cards[0]["primaryTip"], Json("Ward the river."));
    EXPECT_EQ(cards[0]["displayDurationMs"], Json(10'000));
    EXPECT_EQ(cards[0]["coachNoticeDecision"]["text"], Json("Ward now."));
    EXPECT_EQ(charged(), 1u);
}

TEST_F(NoticeDelivery, WhatCannotBeShownCostsNothing) {
    EXPECT_THAT(deliver(fired(), false), IsEmpty()) << "the player doesn't want the coach's words";
    EXPECT_EQ(charged(), 0u);

    const Json late = fired();
    // The notice lives for 22,000 ms, so after exactly 22 seconds it is already over.
    coach.clock.advance(22s);
    EXPECT_THAT(deliver(late), IsEmpty());
    EXPECT_EQ(charged(), 0u);
}

TEST_F(NoticeDelivery, WhoHasNoVoiceReadsEachOnce) {
    for (const bool has_voice : {true, false}) {
        coach.settings.store_setting_value("activeVisualConfig", Json::object({{"coachVoiceEnabled", has_voice}}))
            .value();
        const Json notice = fired(), &key = notice["eventKey"];
        EXPECT_EQ(deliver(notice).size(), 1u);
        // Reports that the speech was skipped. With a voice the notice went unheard and the charge
        // goes back to 0; without one the card was the delivery, so the charge of 1 stays.
        record_delivery_skip(*coach.live.lock()->reminders,
                             Json::object({{"gameId", "7"},
                                           {"phase", "skipped"},
                                           {"receiptId", key},
                                           {"semanticKey", fmt::format("7:MID:{}", text_of(key))}}));
        EXPECT_EQ(charged(), has_voice ? 0u : 1u);
    }
}

TEST_F(NoticeDelivery, ASilentOneIsRead) {
    EXPECT_THAT(deliver(fired(R"({"speak": false})")), IsEmpty()) << "neither read nor heard";
    // showText brings the card back, but its speech stays off.
    const std::vector<Json> cards = deliver(fired(R"({"speak": false, "showText": true})"));
    ASSERT_EQ(cards.size(), 1u);
    EXPECT_EQ(cards[0]["speech"]["enabled"], Json(false));
    EXPECT_EQ(cards[0]["tts"], parsed(R"({"enabled": false})"));
}

TEST(JungleCallTooLate, ItsWordsMustEndBeforeItsMoment) {
    struct Case {
        const char* name;
        const char* notice;
        bool expected;
    };
    // It is 1000 and the words take 1000 ms, so they end at 2000. A further 150 ms must fit
    // strictly before the call expires: 2151 is enough, 2150 isn't. A start limit equal to the
    // present time is already missed. Without a jungle call, or with resource evidence, the check
    // doesn't apply even to a notice that expires now.
    const Case cases[] = {
        {"time enough", R"({"jungleCall": {}, "expiresAtMs": 2151})", false},
        {"not quite", R"({"jungleCall": {}, "expiresAtMs": 2150})", true},
        {"must have begun", R"({"jungleCall": {}, "expiresAtMs": 9000, "startBeforeMs": 1000})", true},
        {"no call", R"({"expiresAtMs": 1000})", false},
        {"rests on a monster", R"({"jungleCall": {}, "expiresAtMs": 1000, "resourceEvidence": [{}]})", false},
    };
    for (const Case& c : cases) {
        const Json card = Json::object(
            {{"speech", parsed(R"({"estimatedDurationMs": 1000})")}, {"coachNoticeDecision", parsed(c.notice)}});
        EXPECT_EQ(jungle_call_too_late(card, 1000), c.expected) << c.name;
    }
}

}
}
