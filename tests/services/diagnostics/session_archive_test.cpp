/*
 * Checks how checkpoints of a session are written to disk, pruned, read back as a history and
 * reduced to harmless metadata. Opening an archive clears out what other runs left, and each write
 * replaces the run's one file with the projected diagnostics. The history and the lookup by id
 * then read the same folder. Every archive test works in a temporary folder of its own and judges
 * by the files found there.
 */
#include "services/diagnostics/session_archive.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/file_times.hpp"
#include "services/diagnostics/archive_projection.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::diagnostics {
namespace {

using testing::ElementsAre;
using testing::UnorderedElementsAre;

// All ages in these tests are measured from this fixed time and not from the system clock.
constexpr std::uint64_t now_ms = 1'766'000'000'000, day_ms = 24 * 60 * 60 * 1000;

struct SessionArchives : testing::Test {
    test::TemporaryFolder temporary;
    // Built from the path of the temporary folder, so that member has to be declared first.
    const fs::path folder = temporary.path() / "logs/diagnostic-sessions";

    static SessionArchive::Run run(std::string id) {
        return {.session_id = std::move(id),
                .started_at_ms = now_ms,
                .version = "2.4.7-beta.20261220.1",
                .source_commit = "0123456789abcdef0123456789abcdef01234567"};
    }
    // ASSERT_TRUE cannot be used in a function that returns a value, so a failure to open is
    // recorded with EXPECT_TRUE and its error text.
    SessionArchive open(std::string id = "19b-0000aa01") {
        auto opened = SessionArchive::open(folder, run(std::move(id)));
        EXPECT_TRUE(opened) << opened.error().text();
        return *std::move(opened);
    }
    // Reads the file anew on each call, so the tests compare what reached the disk and not what
    // the archive holds in memory.
    Json stored(std::string_view id = "19b-0000aa01") const {
        return read_json(folder / fmt::format("session-{}.json", id)).value();
    }
    // The write time is set after the text, because writing would set it to the present again.
    void put(std::string_view name, std::uint64_t age_ms, std::string_view text = "{}") const {
        replace_file(folder / name, text).value();
        fs::last_write_time(folder / name, file_time_of(now_ms - age_ms));
    }
    // The order of a directory iterator is unspecified, so several names have to be compared
    // without regard to order.
    std::vector<std::string> files() const {
        std::vector<std::string> names;
        for (const auto& entry : fs::directory_iterator(folder)) names.push_back(entry.path().filename());
        return names;
    }
};

// The second write replaces the first instead of merging with it. "other" and "title" are missing
// because the projection does not know them, and the one remaining file shows that no temporary
// file stays behind.
TEST_F(SessionArchives, KeepTheLastCheckpointOfARun) {
    SessionArchive archive = open();
    archive.write(parsed(R"({"processPerformance": {"peak": 1}, "other": 1})"), {.unix_ms = now_ms + 1}).value();
    archive.write(parsed(R"({"processPerformance": {"peak": 2, "title": "x"}})"), {now_ms + 2, true}).value();
    EXPECT_EQ(stored(), parsed(R"({
        "schemaVersion": "diagnostic_session_checkpoint_v1", "sessionId": "19b-0000aa01",
        "startedAtUnixMs": 1766000000000, "checkpointAtUnixMs": 1766000000002, "appVersion": "2.4.7-beta.20261220.1",
        "sourceCommit": "0123456789abcdef0123456789abcdef01234567", "checkpointSequence": 2, "finalCheckpoint": true,
        "captureIntervalMs": 15000, "evidenceScope": "bounded_metadata_only", "truncatedEvents": 0,
        "diagnostics": {"processPerformance": {"peak": 2}}})"));
    EXPECT_THAT(files(), ElementsAre("session-19b-0000aa01.json"));
    // The id becomes part of a file name, so one with path separators is refused at opening.
    EXPECT_FALSE(SessionArchive::open(folder, run("../x")));
}

// One event takes about 650 bytes as text, so 127 of them in two sections exceed 160,000 bytes.
// Each section loses its 64 oldest events and keeps 63, numbered 64 to 126.
TEST_F(SessionArchives, ForgetTheOldestOfWhatDoesNotFit) {
    Json events = Json::array();
    const Json event = Json::object({{"code", std::string(96, 'a')},
                                     {"kind", std::string(96, 'b')},
                                     {"stage", std::string(96, 'c')},
                                     {"action", std::string(96, 'd')},
                                     {"event", std::string(96, 'e')},
                                     {"scope", std::string(96, 'f')}});
    // 127 stays below the 128 elements that the projection keeps of an array, so the events lost
    // here are lost to the size limit.
    for (int i = 0; i < 127; ++i) events.push(event).set("eventSeq", i);
    Json diagnostics = Json::object();
    for (const char* section : {"webviewProcessFailures", "lcuConnectionTimeline"})
        diagnostics.set(section, Json::object({{"recent", events}}));

    SessionArchive archive = open();
    archive.write(diagnostics, {.unix_ms = now_ms}).value();
    const Json record = stored();
    const Json& kept = record["diagnostics"]["lcuConnectionTimeline"]["recent"];
    // Counts the events dropped from both sections together.
    EXPECT_EQ(record["truncatedEvents"], Json(2 * 64));
    EXPECT_EQ(kept.size(), 63U);
    EXPECT_EQ(kept[0]["eventSeq"], Json(64));
    EXPECT_EQ(kept[62]["eventSeq"], Json(126));

    // The same without a timeline that could be shortened
    const auto refused = archive.write(
        Json::object({{"processPerformance", Json::object({{"buckets", events}, {"current", events}})}}), {now_ms});
    // Arrays outside the timelines are not shortened to make a record fit, so the write fails as a
    // whole.
    EXPECT_EQ(refused.error().cause(), "checkpoint_size_exceeded");
    // A refused write leaves the earlier checkpoint as it was.
    EXPECT_EQ(stored(), record);
}

// Opening removes files by name, age, size and number. Whatever does not have the name of a
// session file, or belongs to the run being opened, is left alone.
TEST_F(SessionArchives, PruneWhatOtherRunsLeft) {
    // Ten files, each a second older than the one before. The seven newest remain, so 7, 8 and 9
    // go.
    for (int i = 0; i < 10; ++i) put(fmt::format("session-{:x}.json", i), 1000 * static_cast<std::uint64_t>(i));
    // A temporary file of another run goes even when it is brand new.
    put("session-aa.tmp", 0);
    put("session-bb.json", 8 * day_ms);
    // One byte more than 128 KiB, which is too large to be kept whatever its age.
    put("session-cc.json", 0, std::string((128 << 10) + 1, ' '));
    // This one carries the id of the run that is opened below, so it stays although it is nine
    // days old.
    put("session-19b-0000aa01.tmp", 9 * day_ms);
    // "xyz" is not hexadecimal and the next name has one ending too many. Neither counts as a
    // session file, so their age does not matter.
    put("session-xyz.json", 9 * day_ms);
    put("session-aa.json.tmp", 9 * day_ms);
    open();
    EXPECT_THAT(files(), UnorderedElementsAre("session-0.json", "session-1.json", "session-2.json", "session-3.json",
                                              "session-4.json", "session-5.json", "session-6.json",
                                              "session-19b-0000aa01.tmp", "session-xyz.json", "session-aa.json.tmp"));
}

// A write goes through a temporary file beside the checkpoint. Both paths have to be regular files
// or absent, and anything else is refused with a cause that tells which of the two it was.
TEST_F(SessionArchives, WriteNowhereElse) {
    SessionArchive archive = open();
    const fs::path precious = temporary.path() / "precious";
    replace_file(precious, "mine").value();
    // If the write followed this link, it would overwrite the file outside the folder.
    fs::create_symlink(precious, folder / "session-19b-0000aa01.tmp");
    EXPECT_EQ(archive.write(Json::object(), {now_ms}).error().cause(), "checkpoint_temp_not_regular");
    // Removes the link itself and not its target, so that the next write gets as far as the
    // checkpoint's own path.
    fs::remove(folder / "session-19b-0000aa01.tmp");
    fs::create_directory(folder / "session-19b-0000aa01.json");
    EXPECT_EQ(archive.write(Json::object(), {now_ms}).error().cause(), "checkpoint_not_regular");
    EXPECT_EQ(read_file(precious).value(), "mine");
}

TEST_F(SessionArchives, TellTheirHistory) {
    // No archive has been opened yet, so the folder is missing. That is a status of its own and
    // not a failure.
    EXPECT_EQ(build_session_history(folder, "a", now_ms)["readStatus"], Json("not_created"));
    for (std::uint64_t i = 1; i <= 7; ++i)
        open(fmt::format("{}", i)).write(Json::object(), {.unix_ms = now_ms + i}).value();
    fs::copy_file(folder / "session-7.json", folder / "session-8.json");  // it says that it is another one
    // One byte over the limit. It counts as oversized and as unreadable, which together with the
    // copy above makes two unreadable files.
    put("session-9.json", 0, std::string((128 << 10) + 1, ' '));

    // Seen from here checkpoint 1 is seven days and 1 ms old and has expired, while checkpoint 2
    // is exactly seven days old and still counts.
    const Json history = build_session_history(folder, "7", now_ms + 7 * day_ms + 2);
    std::vector<std::string> told;
    for (const Json& session : history["sessions"].items())
        told.push_back(std::string(session["sessionId"].as_text().value()) + " " +
                       std::string(session["relation"].as_text().value()));
    // The newest five are told, beginning with the newest. Checkpoint 2 is the one left over and
    // is counted as omitted.
    EXPECT_THAT(told, ElementsAre("7 current_process_checkpoint", "6 previous_process_checkpoint",
                                  "5 previous_process_checkpoint", "4 previous_process_checkpoint",
                                  "3 previous_process_checkpoint"));
    EXPECT_EQ(history["omittedSessions"], Json(1));
    EXPECT_EQ(history["expiredSessions"], Json(1));
    EXPECT_EQ(history["unreadableFiles"], Json(2));
    EXPECT_EQ(history["oversizedFiles"], Json(1));

    EXPECT_EQ(stored_checkpoint(folder, "3")["checkpointAtUnixMs"], Json(now_ms + 3));
    // The name of the file says 8 but the record in it says 7, so the lookup gives null, as it
    // does for an id with separators.
    EXPECT_EQ(stored_checkpoint(folder, "8"), Json());
    EXPECT_EQ(stored_checkpoint(folder, "../diagnostic-sessions/session-3"), Json());
}

TEST(ArchiveProjection, KeepsOnlyWhatTellsNothingOfThePlayer) {
    struct Case {
        const char *name, *section, *value, *kept;
    };
    // Unknown members disappear, while a known member whose text is not a plain word becomes
    // "omitted" and an empty text stays. In the smooth mode timeline an event with the source
    // "menu" is dropped, a negative game time becomes null, and a null section still yields an
    // empty timeline.
    const Case cases[] = {
        {"known members", "processPerformance", R"({"title": "Alpha", "path": "/x", "code": "a.b:c-d_1"})",
         R"({"code": "a.b:c-d_1"})"},
        {"no texts", "lcuConnectionTimeline",
         R"({"code": "not a word", "kind": "/home/alpha", "stage": "é", "peak": ""})",
         R"({"code": "omitted", "kind": "omitted", "stage": "omitted", "peak": ""})"},
        {"places of an offer", "mayhemOcrTimeline",
         R"({"slotDiagnostics": {"fixedTextMask": 9, "unknownNearestMask": 40, "panelGatePassed": 1, "other": 1},
             "recent": [{"slotDiagnostics": "x"}]})",
         R"({"slotDiagnostics": {"unknownNearestMask": 40}, "recent": [{}]})"},
        {"no smooth mode", "smoothModeTimeline", "null",
         R"({"schemaVersion": "smooth_mode_timeline_v1", "recent": []})"},
        {"smooth mode", "smoothModeTimeline",
         R"({"recent": [{"observedAtUnixMs": 1, "enabled": true, "source": "menu"},
                        {"observedAtUnixMs": 2, "enabled": true, "source": "settings", "gameTimeSec": -1.0, "by": "x"},
                        {"observedAtUnixMs": 3, "enabled": false, "source": "shortcut", "gameTimeSec": 9.5}]})",
         R"({"schemaVersion": "smooth_mode_timeline_v1",
             "recent": [{"observedAtUnixMs": 2, "enabled": true, "source": "settings", "gameTimeSec": null},
                        {"observedAtUnixMs": 3, "enabled": false, "source": "shortcut", "gameTimeSec": 9.5}]})"}};
    for (const Case& c : cases) {
        // The section "unknown" is added to every case and expected in none, so sections have to
        // be known as well.
        const Json kept = project_archive_diagnostics(Json::object({{c.section, parsed(c.value)}, {"unknown", 1}}));
        EXPECT_EQ(kept, Json::object({{c.section, parsed(c.kept)}})) << c.name;
        // Projecting twice must change nothing, so the replacements "omitted" and null have to
        // pass the projection themselves.
        EXPECT_EQ(project_archive_diagnostics(kept), kept) << c.name;
    }

    // Of the twenty nested objects seventeen remain, and what stood inside the seventeenth is cut
    // to null. This bounds the depth that a record can reach.
    Json deep = 1;
    for (int i = 0; i < 20; ++i) deep = Json::object({{"current", deep}});
    const std::string reduced = project_metadata_value(deep).to_text();
    EXPECT_TRUE(reduced.ends_with("null" + std::string(17, '}'))) << reduced;

    Json numbers = Json::array();
    for (int i = 0; i < 300; ++i) numbers.push(i);
    EXPECT_EQ(project_metadata_value(numbers).size(), 128U);
    // The end of a long array is kept: 300 - 128 = 172 is the first number left.
    EXPECT_EQ(project_metadata_value(numbers)[0], Json(172));
}

}
}
