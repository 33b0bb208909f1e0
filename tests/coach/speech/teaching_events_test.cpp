/*
 * Reports teaching events to append_teaching_event, which checks them against the queue of the
 * match and adds them to the archive. Events about a paragraph take its text and source from the
 * queue, so the entry can be read without it. Pauses come as two events with the same pauseId: the
 * start opens an entry in "pauses" and the end completes it. Reporting the same event again is
 * accepted and changes nothing, which makes it harmless to send one twice.
 */
#include "coach/speech/teaching_events.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

struct Case {
    const char *changes, *outcome;
};

Json archive_of_match() {
    return parsed(R"({"gameId": 7001, "events": [], "queue": {"cardId": "c1", "revision": 3, "paragraphs": [
        {"id": "p1", "text": "Farm now! Then ward.", "voiceText": "Farm!", "source": "x"}, {"id": "p2", "text": "Go."}]}})");
}
std::string report(Json& archive, const Json& event) {
    const auto added = append_teaching_event(archive, event);
    return added ? "ok" : added.error().text();
}
// Makes a list of entries that have nothing but different ids, to fill an archive up to its limit.
Json numbered(const char* list, int count) {
    Json record = Json::object();
    for (int i = 0; i < count; ++i) record.member(list).push(Json::object({{"eventId", fmt::format("old-{}", i)}}));
    return std::move(record.member(list));
}

TEST(TeachingEvents, AParagraphsFateIsKept) {
    const Json delivered = parsed(R"({"event": "delivered", "eventId": "e1", "gameTime": 60, "level": 1,
                                      "paragraphId": "p1"})");
    Json archive = archive_of_match();
    EXPECT_EQ(report(archive, changed(delivered, R"({"detail": "x"})")), "ok");
    // The level differs, but the eventId is known, so the entry keeps level 1 and its detail.
    EXPECT_EQ(report(archive, changed(delivered, R"({"level": 2})")), "ok") << "the same once more";
    EXPECT_EQ(std::as_const(archive)["events"], parsed(R"([{"event": "delivered", "eventId": "e1", "gameTime": 60,
        "level": 1, "paragraphId": "p1", "text": "Farm now! Then ward.", "voiceText": "Farm!", "source": "x",
        "detail": "x", "late": false}])"));

    std::string detail;
    // The character takes three bytes. Of 300 characters 240 are kept, which is 720 bytes, so the
    // cut counts characters and never splits one.
    for (int i = 0; i < 300; ++i) detail += "讲";
    // A start may have an empty eventId, and while loading it needs no game time. Both time and
    // level are then stored as null.
    Json loading = parsed(R"({"event": "start", "eventId": "", "moment": "loading", "paragraphId": "p2"})");
    loading.set("detail", detail);
    EXPECT_EQ(report(archive, loading), "ok");
    const Json& stored = std::as_const(archive)["events"][1];
    EXPECT_EQ(stored["detail"].as_text()->size(), 240u * 3);
    // A null among the changes takes the member out, so the rest can be compared without the long
    // detail. A paragraph without a source of its own gets "reviewed_lane".
    EXPECT_EQ(changed(stored, R"({"detail": null})"), parsed(R"({"event": "start", "eventId": "", "gameTime": null,
        "level": null, "moment": "loading", "paragraphId": "p2", "text": "Go.", "source": "reviewed_lane"})"));

    const std::string long_id(121, 'e');
    // The case below only points to this text, so it needs a name and must live as long as the
    // loop.
    const std::string too_long = fmt::format(R"({{"eventId": "{}"}})", long_id);
    // Most cases still have the eventId e1, which is stored already, and are refused nevertheless:
    // an event is checked before it is recognised as a repeat. The loading moment doesn't excuse a
    // missing time for this delivered event with its level.
    for (const auto& [changes, outcome] :
         {Case{R"({"gameTime": 14400})", "teaching_time_invalid"}, Case{R"({"gameTime": -1})", "teaching_time_invalid"},
          Case{R"({"gameTime": null, "moment": "loading"})", "teaching_time_invalid"},
          Case{R"({"paragraphId": "p9"})", "teaching_paragraph_invalid"},
          Case{R"({"paragraphId": null})", "teaching_paragraph_invalid"},
          Case{too_long.c_str(), "teaching_event_id_invalid"}, Case{R"({"event": "seen"})", "teaching_event_invalid"},
          Case{R"({"eventId": "e2", "gameTime": 14399.9})", "ok"}})
        EXPECT_EQ(report(archive, changed(delivered, changes)), outcome) << changes;
    // The new list no longer has e1, so the report counts as new and finds all 2048 places taken.
    archive.set("events", numbered("events", 2048));
    EXPECT_EQ(report(archive, delivered), "teaching_events_full");
}

TEST(TeachingEvents, APauseHasABeginningAndAnEnd) {
    const Json start = parsed(R"({"event": "pause_start", "reason": "manual", "pauseId": "p", "eventId": "s",
                                  "atMs": 1000, "startAtMs": 1000, "gameTime": -0.0, "cardId": "c1"})");
    // The end lies 14400000 ms after the start at 1000, the longest pause that is accepted. One
    // millisecond more is refused below.
    const Json end = changed(start, R"({"event": "pause_end", "eventId": "e", "atMs": 14401000, "gameTime": 90.5})");
    // A start needs a reason that is known, both ids, equal values in atMs and startAtMs, and the
    // card of the queue.
    const Case wrong_starts[] = {{R"({"reason": "tea"})", "teaching_pause_reason_invalid"},
                                 {R"({"pauseId": ""})", "teaching_pause_id_invalid"},
                                 {R"({"eventId": ""})", "teaching_event_id_invalid"},
                                 {R"({"atMs": 0, "startAtMs": 0})", "teaching_pause_time_invalid"},
                                 {R"({"startAtMs": 999})", "teaching_pause_time_invalid"},
                                 {R"({"gameTime": 14400})", "teaching_time_invalid"},
                                 {R"({"cardId": 1})", "teaching_card_invalid"},
                                 {R"({"cardId": "c2"})", "teaching_card_invalid"}};
    Json archive = archive_of_match();
    for (const auto& [changes, outcome] : wrong_starts)
        EXPECT_EQ(report(archive, changed(start, changes)), outcome) << changes;
    EXPECT_EQ(archive, archive_of_match());

    EXPECT_EQ(report(archive, end), "teaching_pause_not_open");
    EXPECT_EQ(report(archive, start), "ok");
    // The event is new but its pauseId is taken, so one id can't stand for two pauses.
    EXPECT_EQ(report(archive, changed(start, R"({"eventId": "s2"})")), "teaching_pause_id_invalid");
    EXPECT_TRUE(pause_end_matches_open_pause(archive, end));
    // An end must have the reason its pause began with, or it finds no open pause.
    EXPECT_EQ(report(archive, changed(end, R"({"reason": "review"})")), "teaching_pause_not_open");
    EXPECT_EQ(report(archive, changed(end, R"({"atMs": 14401001})")), "teaching_pause_time_invalid");
    EXPECT_EQ(report(archive, changed(end, R"({"atMs": 999})")), "teaching_pause_time_invalid");
    EXPECT_EQ(report(archive, end), "ok");
    // The pause is closed now, so nothing matches. The same end once more is still accepted by its
    // eventId, while an end with another id is refused.
    EXPECT_FALSE(pause_end_matches_open_pause(archive, end));
    EXPECT_EQ(report(archive, end), "ok") << "the same once more";
    EXPECT_EQ(report(archive, changed(end, R"({"eventId": "e2"})")), "teaching_pause_not_open");
    EXPECT_EQ(std::as_const(archive)["events"].size(), 2u);
    // Both events have become one pause, and its duration is worked out: 14401000 - 1000. The
    // start at -0.0 is kept as it came.
    EXPECT_EQ(std::as_const(archive)["pauses"], parsed(R"([{"pauseId": "p", "reason": "manual", "cardId": "c1",
        "startAtMs": 1000, "startGameTime": -0.0, "endAtMs": 14401000, "endGameTime": 90.5, "durationMs": 14400000}])"));
}

}
}
