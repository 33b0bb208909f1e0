/*
 * Puts claims, renewals and releases to the voice room and checks who may speak and why another
 * may not. A claim brings a token, a decision and a priority; its answer is compared as text, and
 * the shared coach voice state tells who has the voice. Time is moved by hand: clock.advance moves
 * the clock alone and lets the feed grow old, while after pass a claim can still be granted. The
 * order of steps matters, since a card made before the player's last input or busy moment is
 * refused.
 */
#include "coach/voice/voice_lease.hpp"
#include <gmock/gmock.h>
#include "coach/speech/decision_speech.hpp"
#include "coach/voice/voice_interrupts.hpp"
#include "coach/voice/voice_room.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char *granted = R"({"granted":true})", *no_more = R"({"granted":false})", *ok = R"({"ok":true})";
std::string refused(std::string_view reason) { return fmt::format(R"({{"granted":false,"reason":"{}"}})", reason); }

// Starts with one tick of the feed, then moves on a millisecond so that cards are made after it,
// and throws away the news so far so that a test sees only what it causes.
struct LeaseRoom : VoiceRoom {
    explicit LeaseRoom(std::string_view settings_document = "{}") : VoiceRoom(settings_document) {
        tick();
        clock.advance(1ms);
        take_news();
    }

    // Splices own into the decision as raw JSON, so it must be a list of members without a comma
    // at its end. The card is good for ten seconds from now. It is finalized before the return
    // because the tests read and change its speech.
    Json card(std::string_view member, std::string_view own) {
        const std::uint64_t at = now();
        Json made = parsed(fmt::format(R"({{"show": true, "locale": "en-US", "{}": {{"gameId": "7001", "role": "MID",
            "grantsActionPermission": false, "observedAtMs": {}, "expiresAtMs": {}, "startBeforeMs": {}, {}}}}})",
                                       member, at, at + 10'000, at + 10'000, own));
        finalize_decision_speech(made, "7001", "MID", at);
        return made;
    }
    Json notice(std::string_view name, std::string_view kind = "custom") {
        return card(
            "coachNoticeDecision",
            fmt::format(
                R"("schemaVersion": "coach_notice_v1", "kind": "{}", "eventKey": "notice:{}:1", "text": "Ward {}.")",
                kind, name, name));
    }
    // The text in more follows the last member directly and must bring its own comma. Kind kill
    // with number 3 gives companion-event:kill:3, which keeps the lines of one match apart.
    Json companion(std::string_view kind, int number = 1, std::string_view more = "") {
        return card(
            "companionVoiceDecision",
            fmt::format(
                R"("schemaVersion": "companion_voice_event_v1", "kind": "{0}", "eventKey": "companion-event:{0}:{1}" {2})",
                kind, number, more));
    }
    static Json narration() {
        return parsed(R"({"schemaVersion": "mainline_narration_v1", "voiceContext": {"gameId": "7001"},
                          "speech": {"generatedAtMs": 1800000000000}, "paragraph": {"kind": "level"}})");
    }

    std::string claim(std::string_view token, const Json& decision, int priority = 40,
                      std::string_view window = "overlay-main") {
        return ask(
            Json::object({{"op", "claim"}, {"token", token}, {"coachDecision", decision}, {"priority", priority}}),
            window);
    }
    std::string renew(std::string_view token) { return ask(Json::object({{"op", "renew"}, {"token", token}})); }
    std::string release(std::string_view token, Json start = {}) {
        return ask(Json::object({{"op", "release"}, {"token", token}, {"startReceipt", std::move(start)}}));
    }
    std::string speaks() {
        const auto state = coach_voice_state().lock();
        return state->current_playback ? state->current_playback->token : "";
    }
};

TEST(VoiceLease, OneLineSpeaksAtATime) {
    LeaseRoom room;
    const Json a = room.notice("a"), b = room.notice("b"), c = room.notice("c");
    EXPECT_EQ(room.claim("A", a, 60), granted);
    room.clock.advance(100ms);
    // An equal priority doesn't interrupt: 60 against 60 is only refused, and no news goes out.
    EXPECT_EQ(room.claim("B", b, 60), refused("audio_busy"));
    EXPECT_THAT(room.take_news(), IsEmpty());
    EXPECT_EQ(room.claim("C", c, 61), refused("audio_busy")) << "what plays must fall silent first";
    EXPECT_THAT(room.take_news(),
                ElementsAre(R"(overlay-main tarn:voice-playback-interrupt {"reason":"preempted","token":"A"})"));
    EXPECT_EQ(room.claim("C", c, 61), granted);
    EXPECT_EQ(room.claim("C", c, 61), granted) << "it has the voice";
    room.pass(2499ms);
    EXPECT_EQ(room.renew("C"), granted);
    // A release with a token that doesn't have the voice answers ok but takes nothing from the
    // holder.
    EXPECT_EQ(room.release("B"), ok);
    EXPECT_EQ(room.speaks(), "C");
    // A renewal gives another 2500 ms, and the end itself is too late: renewed at 2499 ms, the
    // lease ends at 4999 ms, which is when the next renewal comes.
    room.pass(2500ms);
    EXPECT_EQ(room.renew("C"), no_more);
    room.take_news();
    EXPECT_EQ(room.release("C"), ok);
    EXPECT_EQ(room.speaks(), "");
    EXPECT_THAT(room.take_news(), ElementsAre("overlay-main tarn:coach-voice-output-released null"));
}

TEST(VoiceLease, APageThatDiesWhileItSpeaksGivesTheVoiceBack) {
    LeaseRoom room;
    EXPECT_EQ(room.claim("A", room.notice("a"), 60), granted);
    room.pass(2499ms);
    const Json next = room.notice("b");
    EXPECT_EQ(room.claim("B", next, 40), refused("audio_busy"));
    EXPECT_EQ(room.speaks(), "A");
    room.clock.advance(1ms);
    // At exactly 2500 ms the lease of A has run out, yet the claim that comes upon it is still
    // refused. The same claim made again gets the voice, though its priority of 40 is below the 60
    // of A.
    EXPECT_EQ(room.claim("B", next, 40), refused("audio_busy"));
    EXPECT_EQ(room.claim("B", next, 40), granted);
}

TEST(VoiceLease, EachRefusalHasItsReason) {
    struct Case {
        const char* reason;
        std::function<void(LeaseRoom&, Json&)> change;
        const char* window = "overlay-main";
    };
    auto state = [] { return coach_voice_state().lock(); };
    // The time bound is strict: a startBeforeMs equal to now has expired already. The game id must
    // be text, so the number 7001 doesn't match, and three seconds of clock.advance are enough to
    // lose the feed.
    const Case cases[] = {
        {"source_invalid", [](auto& room, auto&) { room.source.agrees = false; }},
        {"voice_disabled",
         [](auto& room, auto&) {
             // Both conditions hold here and voice_disabled is the answer, so it goes before
             // source_invalid.
             room.source.agrees = false;
             room.source.is_unheard = true;
         }},
        {"danger_reminders_paused",
         [](auto&, Json& card) { card.member("speech").set("semanticKey", "danger:back_off"); }},
        {"coach_surface_unavailable", [](auto&, auto&) {}, "main"},
        {"match_context_unavailable", [](auto&, Json& card) { card.member("voiceContext").set("gameId", 7001); }},
        {"match_context_unavailable", [&](auto&, auto&) { state()->game_id = "7002"; }},
        {"user_input", [](LeaseRoom& room, auto&) { interrupt_coach_voice(room.windows, "ptt", room.now()); }},
        {"feed_unavailable", [](LeaseRoom& room, auto&) { room.clock.advance(3s); }},
        {"player_busy",
         [](LeaseRoom& room, Json& card) {
             room.tick(900);
             card = room.notice("other", "jungle");
         }},
        {"opportunity_consumed",
         [](LeaseRoom& room, auto&) {
             interrupt_coach_voice(room.windows, "ptt", room.now());
             end_coach_voice_interrupt("ptt", room.now());
         }},
        {"opportunity_consumed",
         [](LeaseRoom& room, Json& card) {
             // This card is older than the busy moment. Five seconds on, the player counts as free
             // again and the card, good for ten, hasn't expired, so only its age against that
             // moment refuses it.
             card = room.notice("other", "jungle");
             room.tick(900);
             room.pass(5s);
         }},
        {"expired", [](LeaseRoom& room, Json& card) { card.member("speech").set("startBeforeMs", room.now()); }},
        {"source_invalid", [](auto&, Json& card) { card.member("speech").set("semanticKey", ""); }},
        {"resource_window_reserved", [](LeaseRoom& room, auto&) { room.source.yields = true; }},
        {"already_spoken",
         [&](LeaseRoom& room, Json& card) {
             state()->voice_budget.record_voice_line(*voice_budget_key(card), room.now(), {});
         }},
    };
    for (const Case& c : cases) {
        LeaseRoom room;
        Json card = room.notice("a");
        c.change(room, card);
        EXPECT_EQ(room.claim("A", card, 40, c.window), refused(c.reason));
        EXPECT_EQ(room.speaks(), "") << c.reason;
    }
}

TEST(VoiceLease, WhatWasDueLaterIsHeardThoughHeHasSpokenMeanwhile) {
    LeaseRoom room;
    const std::uint64_t triggered = room.now();
    room.pass(1s);
    interrupt_coach_voice(room.windows, "ptt", room.now());
    end_coach_voice_interrupt("ptt", room.now());
    room.pass(1s);
    // The trigger stays and only the schedule moves. Counted from the trigger, the player speaks
    // at 1 s and the claims come at 2 s: a line scheduled for 0 s lies before his input and is
    // used up, one scheduled for 2 s is granted.
    const auto due = [&](std::uint64_t at) {
        return room.card("coachNoticeDecision",
                         fmt::format(R"("schemaVersion": "coach_notice_v1", "kind": "custom", "eventKey": "notice:a:1",
                                        "text": "Ward.", "triggeredAtMs": {}, "scheduledForMs": {})",
                                     triggered, at));
    };
    EXPECT_EQ(room.claim("A", due(triggered)), refused("opportunity_consumed"));
    EXPECT_EQ(room.claim("A", due(room.now())), granted);
}

TEST(VoiceLease, AClockThatIsSetBackSilencesNobody) {
    LeaseRoom room;
    interrupt_coach_voice(room.windows, "ptt", room.now());
    end_coach_voice_interrupt("ptt", room.now());
    room.tick(500);  // he has been hurt, too
    // The marks of his input and his hurt now lie an hour ahead of the clock. Taken at face value
    // they would silence the coach for that hour, yet a card is granted five seconds later.
    room.clock.set_unix_ms(room.clock.unix_ms() - 3'600'000);
    room.pass(5s);
    EXPECT_EQ(room.claim("A", room.notice("a")), granted);
}

TEST(VoiceLease, TheFirstReasonWins) {
    LeaseRoom room;
    const Json teaching = room.card("coachNoticeDecision",
                                    R"("schemaVersion": "coach_notice_v1", "eventKey": "notice:t:1", "text": "Farm.",
                                       "ruleId": "mid-teach-1")");
    coach_voice_state().lock()->current_playback = {.label = "overlay-main",
                                                    .token = "N",
                                                    .payload = LeaseRoom::narration(),
                                                    .playing_until_ms = room.now() + 2500};
    room.source.yields = true;
    room.clock.advance(1ms);
    interrupt_coach_voice(room.windows, "ptt", room.now());
    // Three reasons hold at once: a narration plays, the player speaks and the window is reserved.
    // As they are taken away one by one, the next comes to light: teaching_wait, user_input,
    // opportunity_consumed, resource_window_reserved.
    EXPECT_EQ(room.claim("T", teaching), refused("teaching_wait"));
    coach_voice_state().lock()->current_playback.reset();
    EXPECT_EQ(room.claim("T", teaching), refused("user_input"));
    end_coach_voice_interrupt("", room.now());
    EXPECT_EQ(room.claim("T", teaching), refused("opportunity_consumed"));
    // Made in the very millisecond in which the input ended, which still counts as before it; one
    // millisecond later is enough.
    const Json next = room.card("coachNoticeDecision",
                                R"("schemaVersion": "coach_notice_v1", "eventKey": "notice:t:2", "text": "Farm.")");
    EXPECT_EQ(room.claim("T", next), refused("opportunity_consumed")) << "made before he had ended";
    room.clock.advance(1ms);
    const Json last = room.notice("u");
    EXPECT_EQ(room.claim("T", last), refused("resource_window_reserved"));
    room.source.yields = false;
    EXPECT_EQ(room.claim("T", last), refused("opportunity_consumed")) << "it isn't offered again";
}

TEST(VoiceLease, TheHolderIsAskedAgainWhetherItMaySpeak) {
    LeaseRoom room;
    const Json card = room.notice("a", "jungle");
    EXPECT_EQ(room.claim("A", card), granted);
    room.tick(900);
    // Having the voice is no pass: the claim and the renewal are both checked anew, and the tick
    // in between refuses them.
    EXPECT_EQ(room.claim("A", card), refused("player_busy"));
    EXPECT_EQ(room.renew("A"), no_more);
    EXPECT_EQ(room.speaks(), "A") << "until it is released";
    room.closed_window = "overlay-main";
    EXPECT_EQ(room.release("A"), ok);
    EXPECT_EQ(room.speaks(), "");
}

TEST(VoiceLease, ANarrationWaitsForAdviceAndKeepsTheVoiceFree) {
    LeaseRoom room;
    room.pass(1s);
    EXPECT_EQ(room.claim("A", room.notice("a"), 40), granted);
    // The narration asks for 40 and is refused, but it leaves a held place with priority 35 for
    // 2500 ms. So once A is released, a claim at 34 still finds the voice busy, while the
    // narration's own next claim is granted and clears the place.
    EXPECT_EQ(room.claim("N", LeaseRoom::narration()), refused("audio_busy"));
    EXPECT_EQ(coach_voice_state().lock()->held_lease, (HeldLease{35, room.now() + 2500}));
    room.release("A");
    EXPECT_EQ(room.claim("B", room.notice("b"), 34), refused("audio_busy")) << "a lower one doesn't slip in";
    EXPECT_EQ(room.claim("N", LeaseRoom::narration()), granted);
    EXPECT_EQ(coach_voice_state().lock()->held_lease, std::nullopt);
    room.release("N");
    room.clock.advance(1s);
    room.tick(940);
    EXPECT_EQ(room.claim("N", LeaseRoom::narration()), refused("player_busy")) << "not a calm moment";
}

TEST(VoiceLease, TheCompanionSaysADozenLinesInAMayhemMatch) {
    LeaseRoom room;
    room.source.companion = {.is_mayhem = true, .is_own = true};
    auto start = [&](std::string_view token, const Json& card) {
        return Json::object({{"schemaVersion", "coach_voice_receipt_v1"},
                             {"phase", "started"},
                             {"playbackMode", "audio"},
                             {"gameId", "7001"},
                             {"leaseToken", token},
                             {"receiptId", card["speech"]["receiptId"]},
                             {"semanticKey", *voice_budget_key(card)}});
    };
    for (int line = 1; line <= 12; ++line) {
        const Json card = room.companion("kill", line);
        const std::string token = fmt::format("k{}", line);
        ASSERT_EQ(room.claim(token, card, 20), granted) << line;
        // Half of the reports get lost and come with the release.
        const Json receipt = start(token, card);
        // Even lines report at once and send the same receipt again with the release, odd ones
        // only with the release. The log shows six retries in the end, one for each odd line up to
        // 11, so a repeated receipt isn't taken twice.
        if (line % 2 == 0) {
            ASSERT_EQ(room.ask(Json::object({{"op", "receipt"}, {"receipt", receipt}})), ok);
        }
        room.release(token, receipt);
        room.pass(30s);
    }
    // Twelve started lines fill the match and the thirteenth is refused, but a win is still
    // granted past the cap.
    EXPECT_EQ(room.claim("k13", room.companion("kill", 13), 20), refused("mayhem_companion_cap"));
    EXPECT_EQ(room.claim("w", room.companion("win"), 20), granted);
    room.release("w");
    room.source.companion.is_own = false;
    EXPECT_EQ(room.claim("w2", room.companion("win", 2), 20), refused("source_invalid"));
    EXPECT_EQ(room.log.count("stage\":\"lease_release_retry"), 6);
}

TEST(VoiceLease, OtherWindowsSpeakOutsideTheMatch) {
    LeaseRoom room;
    const std::uint64_t at = room.now();
    Json notice = parsed(fmt::format(R"({{"schemaVersion": "coach_phase_notice_v1", "gameId": "7001", "role": "MID",
                                          "eventKey": "notice:p:1", "text": "Well played.", "generatedAtMs": {}}})",
                                     at));
    EXPECT_EQ(room.claim("P", notice), refused("source_invalid")) << "not over the game";
    // The 90 asked for isn't kept: the playback gets 20, so a notice at 21 is enough to interrupt
    // it, and that news goes to main, where P plays.
    EXPECT_EQ(room.claim("P", notice, 90, "main"), granted);
    EXPECT_EQ(coach_voice_state().lock()->current_playback->priority, 20u);
    EXPECT_EQ(room.claim("A", room.notice("a"), 21), refused("audio_busy"));
    EXPECT_THAT(room.take_news(),
                ElementsAre(R"(main tarn:voice-playback-interrupt {"reason":"preempted","token":"P"})"));
    notice.erase("generatedAtMs");
    EXPECT_EQ(room.claim("P", notice, 90, "main"), refused("user_input"));
    EXPECT_EQ(room.claim("B", parsed(R"({"schemaVersion": "postgame_voice_v1"})"), 20, "main"),
              refused("source_invalid"));
}

TEST(VoiceLease, AnOperationMustBeKnownAndHaveItsToken) {
    VoiceRoom room;
    struct Case {
        const char *payload, *window, *error;
    };
    const std::string longest(200, 't');
    // The token is measured before the operation is looked at: with 200 characters the call fails
    // on the operation, with 201 on the token.
    EXPECT_EQ(room.ask(Json::object({{"token", longest}})), "invalid_voice_operation");
    EXPECT_EQ(room.ask(Json::object({{"token", longest + 't'}})), "invalid_voice_token");
    // Operation names are compared by case. ptt_state and alert_history need no token and are
    // judged by their window; on the overlay ptt_state then finds no input, as this test manages
    // none.
    const Case cases[] = {
        {"{}", "main", "invalid_voice_token"},
        {"null", "main", "invalid_voice_token"},
        {R"({"op": "Claim", "token": "t"})", "main", "invalid_voice_operation"},
        {R"({"op": "claim", "token": "t", "coachDecision": {"schemaVersion": "coach_voice_sample_v1"}})", "main",
         "voice_sample_channel_required"},
        {R"({"op": "ptt_state"})", "main", "voice_surface_unavailable"},
        {R"({"op": "ptt_state"})", "overlay-main", "input_unavailable"},
        {R"({"op": "alert_history"})", "companion-input", "voice_surface_unavailable"},
    };
    for (const Case& c : cases) EXPECT_EQ(room.ask(parsed(c.payload), c.window), c.error) << c.payload;
    EXPECT_EQ(parsed(room.ask(parsed(R"({"op": "warmup"})"))),
              parsed(room.ask(parsed(R"({"op": "warmup", "locale": "zh-CN"})"))));
}

}
}
