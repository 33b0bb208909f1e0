/*
 * Sends in the reports that windows make about voice and panels and checks what is settled, logged
 * or refused. speaking_notice claims the voice for a known card and receipt() builds a report that
 * fits it; a start has to fit the line that has the voice before the source is told of it. The
 * last tests cover text in place of a line, and the one line offered after a game, which goes from
 * announcement through claim and start to renewal.
 */
#include "coach/voice/voice_reports.hpp"
#include <gmock/gmock.h>
#include "coach/speech/decision_speech.hpp"
#include "coach/voice/postgame_voice.hpp"
#include "coach/voice/voice_room.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr const char* ok = R"({"ok":true})";

struct ReportRoom : VoiceRoom {
    explicit ReportRoom(std::string_view settings_document = R"({"authSession": {"token": "t"}})")
        : VoiceRoom(settings_document) {
        tick();
        clock.advance(1ms);
    }

    // A notice whose line the overlay is allowed to speak
    Json speaking_notice() {
        // Game, role and event key make the semantic key 7001:MID:notice:r1:1 that receipt()
        // repeats; if one side changes, the other has to follow.
        Json card = parsed(fmt::format(
            R"({{"show": true, "locale": "en-US", "trigger": "coach_information", "coachNoticeDecision": {{"schemaVersion": "coach_notice_v1",
                 "gameId": "7001", "role": "MID", "kind": "custom", "eventKey": "notice:r1:1", "text": "Ward now.",
                 "observedAtMs": {}, "expiresAtMs": {}}}}})",
            now(), now() + 22'000));
        finalize_decision_speech(card, "7001", "MID", now());
        EXPECT_EQ(ask(Json::object({{"op", "claim"}, {"token", "A"}, {"coachDecision", card}})), R"({"granted":true})");
        return card;
    }
    static Json receipt(std::string_view phase, std::string_view more = "{}") {
        Json made = parsed(R"({"schemaVersion": "coach_voice_receipt_v1", "gameId": "7001", "playbackMode": "audio",
                               "receiptId": "notice:r1:1", "semanticKey": "7001:MID:notice:r1:1", "leaseToken": "A"})");
        made.set("phase", phase);
        return changed(std::move(made), more);
    }
    std::string report(Json made, std::string_view window = "overlay-main") {
        return ask(Json::object({{"op", "receipt"}, {"receipt", std::move(made)}}), window);
    }
    Json history() {
        const Json answer = parsed(ask(parsed(R"({"op": "alert_history"})")));
        return answer["alerts"];
    }
};

TEST(VoiceReceipts, ALineThatWasHeardIsSettledAndNotSpokenAgain) {
    ReportRoom room;
    const Json card = room.speaking_notice();
    EXPECT_EQ(room.report(ReportRoom::receipt("started")), ok);
    EXPECT_EQ(room.report(ReportRoom::receipt("ended")), ok);
    // The source is told of a start twice, first that the line has started and then as a report;
    // the end comes as a report only.
    EXPECT_THAT(room.source.told, ElementsAre("started notice:r1:1", "reported started", "reported ended"));
    EXPECT_EQ(room.log.count("coach voice receipt"), 2);
    // The receipts sent here carry no source; it comes from the card's trigger and is on one of
    // the two log lines. Both spellings are counted because the JSON may stand in the log with its
    // quotes escaped.
    EXPECT_EQ(room.log.count(R"("source":"coach_information")") + room.log.count(R"(\"source\":\"coach_information\")"),
              1);
    EXPECT_EQ(
        room.log.count(fmt::format("atMs\":{}", room.now())) + room.log.count(fmt::format("atMs\\\":{}", room.now())),
        2);
    const Json history = room.history();
    ASSERT_EQ(history.size(), 1u);
    EXPECT_EQ(history[0]["status"], Json("ended"));
    EXPECT_EQ(history[0]["completed"], Json(true));

    // The voice is given back first, so that B is refused for the line itself and not for a busy
    // voice.
    room.ask(parsed(R"({"op": "release", "token": "A"})"));
    EXPECT_EQ(room.ask(Json::object({{"op", "claim"}, {"token", "B"}, {"coachDecision", card}})),
              R"({"granted":false,"reason":"already_spoken"})");
}

TEST(VoiceReceipts, AStartCountsOnlyForTheLineThatHasTheVoice) {
    struct Case {
        const char* change;
        const char* game_id = "7001";
        bool speaks = true;
    };
    // Besides a foreign receipt id, a semantic key is refused when game and role are left out or
    // an episode is added. The last two rows spoil the state instead: the game is another one, or
    // nobody has the voice.
    const Case cases[] = {
        {R"({"receiptId": "notice:r1:2"})"},
        {R"({"semanticKey": "notice:r1:1"})"},
        {R"({"semanticKey": "7001:MID:notice:r1:1:episode:1"})"},  // only dangers have episodes
        {"{}", "7002"},
        {"{}", "7001", false},
    };
    for (const Case& c : cases) {
        ReportRoom room;
        if (c.speaks) room.speaking_notice();
        coach_voice_state().lock()->game_id = c.game_id;
        EXPECT_EQ(room.report(ReportRoom::receipt("started", c.change)), "voice_receipt_owner_mismatch") << c.change;
        EXPECT_THAT(room.source.told, IsEmpty());
        EXPECT_EQ(room.log.count(R"(\"phase\":\"rejected\")") + room.log.count(R"("phase":"rejected")"), 1) << c.change;
    }
}

TEST(VoiceReceipts, WhatCannotBeReadIsRefused) {
    ReportRoom room;
    auto request = [](std::string_view op, std::string_view schema, std::size_t bytes) {
        Json receipt = Json::object({{"schemaVersion", schema}, {"text", ""}});
        // Fills the text until the whole receipt has exactly the wanted number of bytes; x needs
        // no escape in JSON, so each adds one byte. A size below that of the empty receipt would
        // make the unsigned difference wrap round.
        receipt.set("text", std::string(bytes - receipt.to_text().size(), 'x'));
        return Json::object({{"op", op}, {"receipt", receipt}, {"report", receipt}});
    };
    auto sized = [&](std::string_view op, std::string_view schema, std::size_t bytes) {
        return room.ask(request(op, schema, bytes));
    };
    // The limit itself still passes: 4096 bytes for a voice receipt, 1024 for a reminder sound.
    EXPECT_EQ(sized("receipt", "coach_voice_receipt_v1", 4096), ok);
    EXPECT_EQ(sized("receipt", "coach_voice_receipt_v1", 4097), "invalid_voice_receipt");
    EXPECT_EQ(sized("receipt", "coach_voice_receipt_v2", 100), "invalid_voice_receipt");
    EXPECT_EQ(sized("reminder_sound_receipt", "coach_reminder_sound_v1", 1024), ok);
    EXPECT_EQ(sized("reminder_sound_receipt", "coach_reminder_sound_v1", 1025), "invalid_voice_receipt");
    const Json long_report = request("live_question_report", "live_question_timing_v1", 4097);
    const VoiceCall call{room.context, room.windows, "overlay-main", long_report, Scope()};
    EXPECT_EQ(take_live_question_report(call).error().text(), "invalid_live_question_report");

    struct Case {
        const char *payload, *answer;
    };
    // Odd values don't sink an attempt report but are replaced in the log: textLength 5000 becomes
    // 1200, gateMs 300001 becomes null and the ackReason TIMEOUT becomes unknown. A request id
    // without its last number is refused outright. For the skill panel the game id +7001 is
    // accepted and 0 is not.
    const Case cases[] = {
        {R"({"op": "pause_report", "paused": true, "source": "click"})", ok},
        {R"({"op": "pause_report", "paused": true, "source": "Click"})", "invalid_pause_report"},
        {R"({"op": "pause_report", "source": "click"})", "invalid_pause_report"},
        {R"({"op": "live_question_attempt_report", "report": {"requestId": "lq-1766447580000-12", "textLength": 5000,
             "gateMs": 300001, "nativeMs": 300000, "ackReason": "TIMEOUT"}})",
         ok},
        {R"({"op": "live_question_attempt_report", "report": {"requestId": "lq-1766447580000"}})",
         "invalid_live_question_report"},
        {R"({"op": "enemy_skill_panel_event", "event": {"action": "opened", "reason": "user_open", "source": "manual",
             "gameId": "+7001", "gameTime": 90}})",
         R"({"accepted":true})"},
        {R"({"op": "enemy_skill_panel_event", "event": {"action": "opened", "reason": "user_open", "source": "manual",
             "gameId": "0"}})",
         R"({"accepted":false})"},
        {R"({"op": "quest_panel_event", "event": {"action": "pinned", "gameId": "7001", "gameTime": 90000}})",
         R"({"accepted":true})"},
        {R"({"op": "quest_panel_event", "event": {"action": "opened", "gameId": "7001"}})", R"({"accepted":false})"},
    };
    for (const Case& c : cases) EXPECT_EQ(room.ask(parsed(c.payload)), c.answer) << c.payload;
    EXPECT_EQ(room.log.count("text_length=1200"), 1);
    EXPECT_EQ(room.log.count("ack_reason=unknown"), 1);
    EXPECT_EQ(room.log.count("gate_ms=null"), 1);
    EXPECT_EQ(room.log.count("gameId=7001 gameTime=null"), 1);
}

TEST(VoiceReceipts, TextStandsInForALineInACalmMomentOnly) {
    struct Case {
        const char* name;
        std::function<void(ReportRoom&, CoachVoiceState&)> change;
        bool allowed;
    };
    const Case cases[] = {
        {"calm", [](auto&, auto&) {}, true},
        {"outdated", [](auto& room, auto&) { room.source.agrees = false; }, false},
        {"the player speaks", [](auto& room, auto& state) { state.interrupt_until_ms = room.now() + 1; }, false},
        {"he has spoken since", [](auto& room, auto& state) { state.interrupt_window_end_ms = room.now(); }, false},
        {"he is busy", [](auto& room, auto& state) { state.busy_until_ms = room.now() + 1; }, false},
        {"he was busy", [](auto& room, auto& state) { state.last_busy_mark_ms = room.now(); }, false},
    };
    for (const Case& c : cases) {
        ReportRoom room;
        // The lock is a temporary that ends with this statement, so the state is free again when
        // the room is asked.
        c.change(room, *coach_voice_state().lock());
        // The line is made at this very moment, so an input end or a busy mark with the same time
        // already counts against it.
        const Json entry = Json::object({{"speech", Json::object({{"generatedAtMs", room.now()}})}});
        EXPECT_EQ(room.ask(Json::object({{"op", "text_fallback_check"}, {"entry", entry}})),
                  fmt::format(R"({{"allowed":{}}})", c.allowed))
            << c.name;
    }
}

TEST(PostgameVoice, OffersOneLineOfAReviewOnce) {
    ReportRoom room(R"({"activeVisualConfig": {"coachVoiceEnabled": true}})");
    // The voice asks through this flag whether a review is still the current one; turning it off
    // later is how the test makes a line go stale while it has the voice.
    bool is_current = true;
    PostgameVoice voice(room.context, [&](std::string_view account, std::int64_t game) {
        return is_current && account == "riot:1" && game == 7001;
    });
    room.application.managed().lend(voice);
    auto review = [](std::string_view headline, std::string_view focus) {
        return Json::object({{"success", true}, {"gameId", 7001}, {"headline", headline}, {"focus_point", focus}});
    };
    auto offered = [&] { return parsed(room.ask(parsed(R"({"op": "postgame_state"})"), "main")); };

    voice.announce_postgame_voice("riot:2", review("A", "B"));
    EXPECT_TRUE(offered().is_null());
    voice.announce_postgame_voice("riot:1", review(" Good lane. ", "Ward more."));
    const Json line = offered();
    // The blanks around the headline are gone and one space joins it to the focus point.
    EXPECT_EQ(line["text"], Json("Good lane. Ward more."));
    voice.announce_postgame_voice("riot:1", review("Another", ""));
    EXPECT_EQ(offered(), line) << "once for each match";

    const Json claim = Json::object({{"op", "claim"}, {"token", "P"}, {"coachDecision", line}});
    Json changed = claim;
    // A claim is compared with the line that was offered, so a changed text is refused though all
    // else agrees.
    changed.member("coachDecision").set("text", "Other");
    EXPECT_EQ(room.ask(changed, "main"), R"({"granted":false,"reason":"source_invalid"})");
    EXPECT_EQ(room.ask(claim, "main"), R"({"granted":true})");
    // to_text brings the quotes of the JSON string with it, so the format adds none. The receipt
    // id is the only difference between the report refused below and the one accepted after it.
    const Json started =
        ReportRoom::receipt("started", fmt::format(R"({{"receiptId": {}}})", line["receiptId"].to_text()));
    EXPECT_EQ(room.report(ReportRoom::receipt("started"), "main"), "voice_receipt_owner_mismatch");
    EXPECT_EQ(room.report(started, "main"), ok);
    // Once started, the line is no longer offered, but its holder can still renew until the review
    // stops being current.
    EXPECT_TRUE(offered().is_null());
    EXPECT_EQ(room.ask(parsed(R"({"op": "renew", "token": "P"})"), "main"), R"({"granted":true})");
    is_current = false;
    EXPECT_EQ(room.ask(parsed(R"({"op": "renew", "token": "P"})"), "main"),
              R"({"granted":false,"reason":"source_invalid"})");
}

}
}
