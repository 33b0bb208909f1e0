/*
 * Checks what a recording on the player's own computer adds to the review of a match: what the
 * coach said, how the player fared, the plan and the candidates for positions. The fixture writes
 * a recording for the signed-in account, the tests add decisions or a teaching archive, and the
 * attach functions then change the coach timeline inside the payload. Nothing may be told that
 * names a player, looks like a secret or belongs to another account or user. Account and user
 * scope are global settings, so the order in which they are set and the recording is made matters.
 */
#include "commands/postgame/records/client_records.hpp"
#include <gtest/gtest.h>
#include "coach/speech/teaching_archive.hpp"
#include "commands/postgame/payload/recording_supplements.hpp"
#include "commands/postgame/records/player_names.hpp"
#include "commands/postgame/records/position_evidence.hpp"
#include "commands/postgame/records/timeline_records.hpp"
#include "reviewed_match.hpp"
#include "reviewing_player.hpp"

namespace tarnivel::commands {
namespace {

// Receipts carry the time of day in milliseconds, counted from this start of the match.
constexpr std::uint64_t started_at_ms = 1'750'000'000'000;

TEST(PlayerNames, AndSecretsNeverLeave) {
    PlayerNames names;
    for (const char* player : {R"({"riotId": "Gray Fox#T11X"})", R"({"gameName": "Жанна", "puuid": "p"})"})
        names.add(parsed(player));
    struct Case {
        std::string text;
        bool is_safe;
    };
    // Names are found whatever their case, in Cyrillic too, but one word of a longer name is no
    // match, so "Gray wolf" passes. "Bearer" is refused where a word begins with it and allowed
    // inside "forbearer". A run of 69 characters without a space passes and one of 70 does not.
    const Case cases[] = {
        {"Ward the river before the dragon.", true},
        {"上单没有闪现 / top has no flash", true},
        {"Watch out for GRAY FOX", false},
        {"жанна идёт", false},
        {"Gray wolf", true},
        {"mail me@home", false},
        {"number #1", false},
        {"line\nbreak", false},
        {R"(see C:\Users)", false},
        {R"(see \\server\share)", false},
        {"see /home/lenka", false},
        {"Bearer abc", false},
        {"bearer of bad news", false},
        {"a forbearer", true},
        {std::string(69, 'x'), true},
        {std::string(70, 'x'), false},
        {"  ", false},
    };
    for (const Case& c : cases) EXPECT_EQ(names.safe_text(c.text, 400).has_value(), c.is_safe) << c.text;
    // The limit counts characters and not bytes: these four take twelve bytes in UTF-8. A text
    // that is too long is refused, not shortened.
    EXPECT_TRUE(names.safe_text("四个字呀", 4));
    EXPECT_FALSE(names.safe_text("四个字呀", 3));
}

// Lenka looks back at match 7001, which was recorded.
struct ClientRecords : test::ReviewingPlayer {
    // The account must be set before a test calls record, which stores the current account key in
    // the match. Index 2 is the third player, the participant 3 of the timeline below.
    ClientRecords() { settings::set_current_account_puuid(test::named_players()[2].puuid); }

    // Writes a sample for each step from the first to the last second, both included. If from is
    // greater than to, there are no samples at all. The match is bound to the account and user of
    // this moment, so a later change of either makes it somebody else's.
    test::FinishedMatch record(double from, double to, double step = 1) const {
        test::FinishedMatch match(recording::recording_raw_root().value(), 7001,
                                  {settings::current_account_key(), settings::current_user_scope_key()}, started_at_ms);
        match.add_line(recording::session_files::scene_index, Json::object({{"scenes", Json::array()}}));
        for (double time = from; time <= to; time += step) match.add_sample(time);
        return match;
    }
    // The receipt has no game time, only the time of day: second 303 becomes the start plus 303000
    // milliseconds.
    static Json receipt(double game_time, std::string_view id, std::string_view text, std::string_view source = "") {
        return Json::object(
            {{"schemaVersion", "coach_voice_receipt_v1"},
             {"receipt", Json::object({{"phase", "started"},
                                       {"playbackMode", "audio"},
                                       {"receiptId", id},
                                       {"text", text},
                                       {"source", source},
                                       {"atMs", started_at_ms + static_cast<std::uint64_t>(game_time * 1000)}})}});
    }
    Json attached() {
        Json payload = test::reviewed_match(timeline);
        // An old value stands here beforehand, so the tests also see that it is replaced, or
        // removed when there is nothing to tell.
        coach_timeline_of(payload)->set("coachSaid", "of another time");
        attach_client_records(payload, MatchRecordings(7001));
        return *coach_timeline_of(payload);
    }

    // The purchase at 305.5 seconds belongs to participant 3, and the seconds since a purchase are
    // counted from it.
    Json timeline = test::client_timeline(
        30, {{305'500, parsed(R"({"type": "ITEM_PURCHASED", "participantId": 3, "itemId": 1055})")}});
};

TEST_F(ClientRecords, TellWhatWasSaidAndHowThePlayerFared) {
    test::FinishedMatch match = record(300, 320);
    // This one is left out of the result, as it names a player.
    match.add_decision(receipt(303, "n:1", "Noorande has no flash", "custom"));
    match.add_decision(receipt(308.2, "n:2", "Ward the river.", "coach_information"));
    // One receipt id with two different texts is ambiguous, and neither of them is told.
    match.add_decision(receipt(309, "n:3", "Said twice"));
    match.add_decision(receipt(309, "n:3", "with two texts"));
    // The last sample is at 320, so there is no recorded moment to which 322 could belong.
    match.add_decision(receipt(322, "n:4", "When nothing was recorded"));
    match.add_decision(receipt(310, "notice:r1:1", "Back off.", "custom"));
    // The start id contains the receipt id "notice:r1:1" between the start of the match and the
    // fire id. This joins the two records into one entry, which takes its text from the receipt
    // and its name and its time of 309.5 from here.
    match.add_decision(parsed(R"({"schemaVersion": "coach_reminder_started_v1", "start": {"validated": true,
        "outputMode": "audio", "gameTime": 309.5, "startId": "1750000000000:notice:r1:1:fire-7", "fireId": "fire-7",
        "rule": {"name": "Low health"}}})"));
    match.add_decision(receipt(312, "live-question:9", "Twelve seconds.", "live_question"));
    // The event key equals the id of the receipt above, so question and answer are told together.
    match.add_decision(parsed(
        R"({"schemaVersion": "review_client_question_v1", "eventKey": "live-question:9", "question": "Their flash?"})"));
    match.add_decision(
        parsed(R"({"schemaVersion": "match_state_display_notice_v1", "notice": {"gameTime": 301, "text": "52 %"}})"));
    match.write();

    const Json told = attached();
    // The entries are sorted by game time and not by when they were added: the notice at 301 was
    // written last and comes first. The receipt from 308.2 is told at the recorded second 308.
    EXPECT_EQ(told["coachSaid"], parsed(R"([
        {"gameTimeMs": 301000, "kind": "match_state", "text": "52 %"},
        {"gameTimeMs": 308000, "kind": "reminder", "text": "Ward the river."},
        {"gameTimeMs": 309500, "kind": "reminder", "text": "Back off.", "name": "Low health"},
        {"gameTimeMs": 312000, "kind": "question", "text": "Twelve seconds.", "question": "Their flash?"}])"));
    const Json& own = told["ownState"];
    // Samples from 300 to 320, taken at 300, 303 and so on up to 318, make seven.
    ASSERT_EQ(own.size(), 7u) << "every three seconds";
    EXPECT_EQ(own[0], parsed(R"({"gameTimeMs": 300000, "gold": 950, "healthPercent": 80, "manaPercent": 60})"));
    // The fourth entry is at 309 seconds, 3.5 after the purchase, and the fraction is dropped.
    EXPECT_EQ(own[3]["secondsSincePurchase"], 3);
    EXPECT_FALSE(told.contains("plan"));
}

// A receipt and a count of key presses lie in the same file as the decisions of the runtime, but
// the evidence catalog may take up only the runtime's event "e1".
TEST_F(ClientRecords, AreNoDecisions) {
    test::FinishedMatch match = record(300, 302);
    match.add_decision(receipt(301, "n:1", "Ward the river."));
    match.add_decision(
        parsed(R"({"schemaVersion": "match_state_tab_count_v1", "kind": "match_state_tab_count", "tabHoldCount": 1})"));
    match.add_decision(parsed(R"({"schemaVersion": "runtime_decision_event_v1", "eventId": "e1",
        "eventKind": "status_decision", "gameTime": 301000, "status": {"tone": "green"}})"));
    match.write();

    Json payload = test::reviewed_match(timeline), scenes;
    attach_evidence_bundle(payload, 7001, scenes);
    const Json& bundle = std::as_const(payload)["postgame_evidence_bundle_v1"];
    ASSERT_EQ(bundle["evidenceCatalog"].size(), 1u) << bundle["evidenceCatalog"].to_text();
    EXPECT_EQ(bundle["evidenceCatalog"][0]["evidence_id"], "e1");
}

TEST_F(ClientRecords, TellWhatWasExplained) {
    record(300, 310);
    const coach::TaughtMatch taught{7001, settings::current_scope_account_key()};
    // The spoken text has two sentences, and the voice events below refer to its parts by their
    // index.
    coach::archive_teaching_queue(taught, parsed(R"({"paragraphs": [{"id": "opening", "text": "Shown.",
        "voiceText": "Farm until six. Then look for a fight."}]})"))
        .value();
    Json archive = coach::read_teaching_archive(taught);
    archive.set("events", parsed(R"([{"paragraphId": "voice-plan", "event": "delivered", "text": "Ask Pirmin."},
                                     {"paragraphId": "voice-plan", "event": "delivered", "text": "Stay safe."}])"));
    // Only the first of these is told. The second names part 9, which the paragraph does not have,
    // and the third was played during a review and not in the match.
    archive.set("voiceEvents", parsed(R"([
        {"source": "mainline", "kind": "playing", "gameTime": 12, "partIndex": 0, "paragraphId": "opening"},
        {"source": "mainline", "kind": "playing", "gameTime": 15, "partIndex": 9, "paragraphId": "opening"},
        {"source": "mainline", "kind": "playing", "gameTime": 99, "partIndex": 0, "paragraphId": "opening",
         "review": true}])"));
    // The changed archive has to be back in its place before the records are attached, because
    // they are read from the file.
    replace_json(coach::teaching_archive_path(taught).value(), archive).value();
    const Json told = attached();
    EXPECT_EQ(told["plan"], Json::array({"Stay safe."})) << "the other names somebody";
    ASSERT_EQ(told["coachSaid"].size(), 1u) << told["coachSaid"].to_text();
    // The voice event brings its own game time, so it is told although the samples begin at 300.
    EXPECT_EQ(told["coachSaid"][0]["gameTimeMs"], 12'000);
}

TEST_F(ClientRecords, BelongToWhoPlayedAndIsSignedIn) {
    record(300, 310);
    struct Case {
        const char* name;
        std::function<void()> change;
        bool is_told;
        const char* reason;  // why there are no positions
    };
    const std::string own = test::named_players()[2].puuid;
    // The recording was made once, for the first account and the user "lena". Without a user the
    // scope itself is refused, while another user simply finds no samples. Switching off must stay
    // the last case: the loop resets account and user, but not the environment.
    const Case cases[] = {
        {"as it is", [] {}, true, nullptr},
        {"another account", [] { settings::set_current_account_puuid("p-2"); }, false, "account_mismatch"},
        {"no account", [] { settings::set_current_account_puuid(""); }, false, "account_mismatch"},
        {"nobody signed in", [] { settings::set_current_user_scope(""); }, false, "user_scope_mismatch"},
        {"another user", [] { settings::set_current_user_scope("mia"); }, false, "no_samples"},
        {"switched off",
         [] {
             setenv("TARNIVEL_REVIEW_V4_CLIENT_RECORDS", "off", 1);
             setenv("TARNIVEL_REVIEW_V4_POSITIONS", "0", 1);
         },
         false, "disabled"},
    };
    for (const Case& c : cases) {
        settings::set_current_account_puuid(own);
        settings::set_current_user_scope("lena");
        c.change();
        const Json told = attached();
        EXPECT_EQ(told.contains("ownState"), c.is_told) << c.name;
        // No decisions were recorded, so even the rightful player gets no such entry, and the old
        // value is gone.
        EXPECT_FALSE(told.contains("coachSaid")) << c.name;

        Json payload = test::reviewed_match(timeline);
        // The backfills serve only as input and must be gone from the payload afterwards, also
        // when no positions are given.
        payload.set(minimap_backfills_key, Json::array({"x"}));
        attach_position_candidates(payload, MatchRecordings(7001), true);
        const Json& positions = *coach_timeline_of(payload);
        EXPECT_EQ(positions["positionCandidatesOmissionReason"], Json(c.reason ? Json(c.reason) : Json())) << c.name;
        // There are 30 * 60 + 1 = 1801 rows, far more than the eleven recorded samples.
        EXPECT_EQ(positions["positionCandidatesV1"]["rows"].size(), c.reason ? 0u : 1801u) << c.name;
        EXPECT_FALSE(payload.contains(minimap_backfills_key)) << c.name;
    }
    unsetenv("TARNIVEL_REVIEW_V4_CLIENT_RECORDS");
    unsetenv("TARNIVEL_REVIEW_V4_POSITIONS");
}

TEST_F(ClientRecords, GiveNoPositionsWithoutAUsableMoment) {
    // From 1 to 0 the loop writes no sample. The one added below has the right match and account
    // but no game time, so samples exist and still none can be used, which is a different reason
    // from having none.
    const test::FinishedMatch match = record(1, 0);
    const Json unnumbered = Json::object({{"gameId", 7001}, {"accountKey", match.manifest["accountKey"]}});
    match.add_line(recording::session_files::samples, unnumbered);
    match.write();
    Json payload = test::reviewed_match(timeline);
    attach_position_candidates(payload, MatchRecordings(7001), true);
    EXPECT_EQ((*coach_timeline_of(payload))["positionCandidatesOmissionReason"], "no_observations");
}

TEST_F(ClientRecords, NeedOneReviewedPlayer) {
    record(300, 310);
    Json payload = test::reviewed_match(timeline);
    const auto reason = [&](bool is_deep) {
        // Each call works on a copy, so the result of one can't influence the next.
        Json changed = payload;
        attach_position_candidates(changed, MatchRecordings(7001), is_deep);
        return std::string((*coach_timeline_of(changed))["positionCandidatesOmissionReason"].as_text().value_or(""));
    };
    EXPECT_EQ(reason(false), "") << "neither asked for nor there";
    Json& players = payload.member("core").member("match").member("roster").member("players");
    // The timeline now speaks of participant 4, while the roster still marks another player.
    coach_timeline_of(payload)->set("focus_participant_id", 4);
    EXPECT_EQ(reason(true), "focus_mismatch");
    // With a second player marked, the roster no longer says who is reviewed, and this is reported
    // as a missing focus.
    players.item(0).set("is_focus_player", true);
    EXPECT_EQ(reason(true), "focus_missing");
    attach_client_records(payload, MatchRecordings(7001));
    EXPECT_FALSE(coach_timeline_of(payload)->contains("ownState"));
}

}
}
