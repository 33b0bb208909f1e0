/*
 * Reports voice events to append_voice_event, which checks them against the archive of the match
 * and either stores an entry in voiceEvents or names the reason for its refusal. The cases take
 * one valid reminder or narration and change a few members, so an outcome comes from that change
 * alone. The other tests add up the played and replayed time of stored entries and split a text
 * into spoken parts.
 */
#include "coach/speech/narration_receipts.hpp"
#include <gmock/gmock.h>
#include "coach/speech/narration_words.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

struct Case {
    const char *changes, *outcome;
};

Json archive_of_match() {
    return parsed(R"({"gameId": 7001, "queue": {"cardId": "c1", "revision": 3, "paragraphs": [
        {"id": "p1", "text": "Farm now! Then ward."}]}})");
}
std::string report(Json& archive, const Json& event) {
    const auto added = append_voice_event(archive, event);
    return added ? "ok" : added.error().text();
}
const Json reminder = parsed(R"({"gameId": 7001, "event": "voice", "kind": "ended", "source": "reminder",
    "eventId": "e1", "atMs": 1000000, "receiptId": "notice:r1:1", "playbackId": "b@1", "playedMs": 900})");
// The text of p1 has two sentences, so partIndex 1 is its last part and 2 is refused below. The
// game time lies just under the limit of 14400.
const Json narration = parsed(R"({"gameId": 7001, "event": "voice", "kind": "playing", "source": "mainline",
    "eventId": "e1", "atMs": 1000000, "playbackId": "b1", "cardId": "c1", "revision": 3, "paragraphId": "p1",
    "partIndex": 1, "gameTime": 14399.9})");

TEST(NarrationReceipts, AReminderIsKeptAsItWasHeard) {
    Json archive = archive_of_match();
    // The level and the voice are stored, the priority is not.
    EXPECT_EQ(report(archive, changed(reminder, R"({"priority": 101, "level": 18, "voiceId": "guide"})")), "ok");
    // This report has neither level nor voice, yet the entry keeps both: a known eventId is
    // accepted without touching what is stored.
    EXPECT_EQ(report(archive, reminder), "ok") << "the same once more";
    EXPECT_EQ(std::as_const(archive)["voiceEvents"],
              parsed(R"([{"event": "voice", "kind": "ended", "source": "reminder", "eventId": "e1", "atMs": 1000000,
                          "reason": "ready", "evidence": "renderer_media_observation", "hearingVerified": false,
                          "receiptId": "notice:r1:1", "playbackId": "b@1", "playedMs": 900, "voiceId": "guide",
                          "review": false, "level": 18}])"));
}

TEST(NarrationReceipts, EachRefusalHasItsReason) {
    // Limits are tried from both sides. With atMs 1000000 a segment may begin 600000 ms earlier,
    // at 400000, but not at 399999 and not after atMs itself. A playback id may be missing for
    // queue_wait, not for ended.
    const Case reminders[] = {
        {R"({"gameId": 7002})", "voice_game_invalid"},
        {R"({"gameId": "7001"})", "voice_game_invalid"},
        {R"({"kind": "heard"})", "voice_event_invalid"},
        {R"({"source": "ally"})", "voice_source_invalid"},
        {R"({"eventId": "e 1"})", "voice_event_id_invalid"},
        {R"({"atMs": 0})", "voice_time_invalid"},
        {R"({"reason": "tired"})", "voice_reason_invalid"},
        {R"({"gameTime": 14400})", "voice_game_time_invalid"},
        {R"({"receiptId": "提醒"})", "voice_receipt_invalid"},
        {R"({"playbackId": null})", "voice_playback_invalid"},
        {R"({"kind": "queue_wait", "playbackId": null})", "ok"},
        {R"({"playedMs": 600000.5})", "voice_duration_invalid"},
        {R"({"mediaMs": -1})", "voice_duration_invalid"},
        {R"({"playedMs": 600000, "segmentStartAtMs": 400000})", "ok"},
        {R"({"segmentStartAtMs": 399999})", "voice_segment_invalid"},
        {R"({"segmentStartAtMs": 1000001})", "voice_segment_invalid"},
        {R"({"voiceId": "parrot"})", "voice_profile_invalid"},
    };
    // A missing game time is accepted for the loading moment, but not when a level is given as
    // well. Revision 3.0 is refused although the queue has 3, so the number must be written as an
    // integer.
    const Case narrations[] = {
        {"{}", "ok"},
        {R"({"gameTime": null})", "voice_game_time_invalid"},
        {R"({"gameTime": null, "moment": "loading"})", "ok"},
        {R"({"gameTime": null, "moment": "loading", "level": 1})", "voice_game_time_invalid"},
        {R"({"revision": 3.0})", "voice_card_invalid"},
        {R"({"paragraphId": "p2"})", "voice_paragraph_invalid"},
        {R"({"partIndex": 2})", "voice_part_invalid"},
    };
    const auto check = [](const Json& event, std::span<const Case> cases) {
        for (const auto& [changes, outcome] : cases) {
            Json archive = archive_of_match();
            EXPECT_EQ(report(archive, changed(event, changes)), outcome) << changes;
            // This checks both directions: a refusal leaves the archive as it was, and an accepted
            // report must change it.
            EXPECT_EQ(archive == archive_of_match(), outcome != std::string("ok")) << changes;
        }
    };
    check(reminder, reminders);
    check(narration, narrations);
}

TEST(NarrationReceipts, SayWhenThereWereTooMany) {
    Json archive = archive_of_match();
    for (int i = 0; i < 4096; ++i)
        archive.member("voiceEvents").push(Json::object({{"eventId", fmt::format("old-{}", i)}}));
    // The list is full with 4096 entries, but a known eventId needs no room, so it is accepted and
    // nothing is marked as cut off.
    EXPECT_EQ(report(archive, changed(reminder, R"({"eventId": "old-0"})")), "ok");
    EXPECT_FALSE(archive.contains("voiceEventsTruncated"));
    // Unlike the refusals above, this one changes the archive: it leaves a mark that an event is
    // missing.
    EXPECT_EQ(report(archive, reminder), "voice_events_full");
    EXPECT_EQ(std::as_const(archive)["voiceEventsTruncated"], true);
    EXPECT_EQ(std::as_const(archive)["voiceEvents"].size(), 4096u);
}

TEST(NarrationReceipts, OnlyWhatWasHeardInTheMatchCounts) {
    // The entry with review adds to the played time, 1.5 + 2 = 3.5, but not to the replayed time.
    // A number given as text counts for nothing.
    const Json entries =
        parsed(R"([{"replayedMs": 500, "playedMs": 1.5}, {"replayedMs": 700, "review": true, "playedMs": 2},
                                    {"replayedMs": "9"}])");
    EXPECT_EQ(narration_replayed_ms_total(entries), 500);
    EXPECT_EQ(narration_played_ms_total(entries), 3.5);
    EXPECT_EQ(narration_played_ms_total(Json()), 0);
}

TEST(NarrationWords, ATextIsSpokenInParts) {
    using testing::ElementsAre;
    // Blanks and line breaks stay with the part before them, so the parts joined give the whole
    // text again. The dot in 2.5 ends nothing, and a Chinese full stop needs no blank behind it.
    EXPECT_THAT(split_narration_words("Go! Kai'Sa has 2.5% more.\n\n现在推线。再回城"),
                ElementsAre("Go! ", "Kai'Sa has 2.5% more.\n\n", "现在推线。", "再回城"));
    EXPECT_THAT(split_narration_words(" \n"), testing::IsEmpty());
    std::string letters;
    // These are 158 characters, and "word" makes 162 without the end of a sentence. The text is
    // split all the same, at the last blank.
    for (int i = 0; i < 79; ++i) letters += "a ";
    EXPECT_THAT(split_narration_words(letters + "word"), ElementsAre(letters, "word")) << "a word isn't cut";
}

}
}
