/*
 * Records captures of matches into a temporary folder and checks what is kept, how it is limited,
 * packed and uploaded, and when it is deleted. A CaptureRecorder appends rows to the streams in a
 * game's folder and keeps a CaptureMeta with owner, counts and upload beside them. Loading,
 * listing and packaging work on that same folder, so the tests look at the files as well as at the
 * results. A frame has to come first, since a decision alone begins no capture. Calls to fsync are
 * replaced for the whole program, and counted.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/zip.hpp"
#include "services/telemetry/calibration/capture_package.hpp"
#include "services/telemetry/calibration/capture_recorder.hpp"
#include "services/telemetry/calibration/capture_retention.hpp"
#include "support/match_data.hpp"
#include "support/parsed.hpp"
#include "support/recording/finished_match.hpp"
#include "support/settled_clock.hpp"
#include "support/surroundings.hpp"

// In place of the system's: no file of these tests has to outlive the machine.
static std::atomic_int flushes = 0;
// With C linkage and the system's own name, this is what the program's calls to fsync reach. It
// reports success without waiting for a disk, and the count is atomic so that calls from several
// threads add up.
extern "C" int fsync(int) {
    ++flushes;
    return 0;
}
// Succeeds at once as well, but isn't counted: the tests on flushing see nothing of what goes this
// way.
extern "C" int fdatasync(int) { return 0; }

namespace tarnivel::telemetry {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

// A fixed moment in milliseconds, so that no test depends on the real time. A day is 24 * 3600 *
// 1000 of them.
constexpr std::uint64_t start_ms = 1'750'000'000'000, day_ms = 86'400'000;

TEST(SampleGate, LetsOneMomentPassEachSecond) {
    SampleGate gate;
    struct Case {
        const char* name;
        std::uint64_t after_ms;
        double game_time;
        bool passes;
    };
    // The beat is 1000 ms, counted from the first moment, with 50 ms to spare: 950 passes, while
    // 1949 is 51 early for 2000. A late sample at 5450 doesn't move the beat, or the next would be
    // due at 6450; so 5900 is still too early and 6000 passes. The game's time must have moved on
    // as well, and a clock set back must not block the gate until it has caught up.
    const Case cases[] = {
        {"the first, at the game's very start", 0, 0, true},
        {"within the same second", 400, 1, false},
        {"a little early", 950, 1.5, true},
        {"a little too early", 1949, 2.5, false},
        {"very late", 5450, 6, true},
        {"before the beat", 5900, 6.5, false},
        {"on the same beat as ever", 6000, 7, true},
        {"the game stands still", 9000, 7, false},
        {"no time of a game", 9000, -1, false},
        {"the clock was set back", 500, 8, true},
    };
    // All cases go through one gate, each judged by what the earlier ones left behind, so their
    // order can't be changed.
    for (const Case& c : cases) EXPECT_EQ(gate.admit(start_ms + c.after_ms, c.game_time), c.passes) << c.name;
}

// Gives the tests one recorder and one owner's folder, with helpers that write through the
// recorder and read the files directly. What a test finds is therefore what has really reached the
// folder.
struct CaptureTest : testing::Test {
    CapturePlace place(std::string game_id = "7001") const { return {root, "tarnivel:lena", std::move(game_id)}; }

    // Without a second document there is no health frame in the capture, just the snapshot and its
    // events.
    static CalibrationFrame frame(double game_time, std::uint64_t at_ms, Json seen = {}) {
        return {std::make_shared<const Json>(test::named_story_at(game_time)), std::move(seen), "MID", at_ms};
    }
    // Stops the test's step if the recorder reports a failure. A frame that is merely left out
    // doesn't count as one, so tests that care look at the rows afterwards. The 0 says that
    // nothing was lost before this frame.
    void record(const CapturePlace& place, double game_time, std::uint64_t at_ms) {
        ASSERT_TRUE(recorder.record_frame(place, frame(game_time, at_ms), 0));
    }
    // A stream that doesn't exist reads as one without rows, and the empty piece after the last
    // line's end is skipped.
    std::vector<Json> rows(std::string_view stream, std::string_view game_id = "7001") const {
        std::vector<Json> found;
        const std::string text = read_file(root / game_id / stream).value_or("");
        for (const std::string_view line : split(text, '\n'))
            if (!line.empty()) found.push_back(parsed(line));
        return found;
    }
    // Edits the metadata behind the recorder's back, to bring about states that would otherwise
    // take thousands of rows or a real upload.
    void change(const CapturePlace& place, const std::function<void(CaptureMeta&)>& change) {
        CaptureMeta meta = load_capture(place).value();
        change(meta);
        store_capture(place, meta).value();
    }
    // Listing also clears away what is too old or too much, so a call changes the folder. The game
    // named as being recorded is spared when the latest are chosen.
    std::vector<std::string> listed(const std::optional<std::string>& recording, std::uint64_t now_ms) const {
        std::vector<std::string> ids;
        const Json captures = list_captures(root, "tarnivel:lena", recording, now_ms).value();
        for (const Json& capture : captures.items()) ids.emplace_back(*capture["captureId"].as_text());
        return ids;
    }

    test::TemporaryFolder folder;
    // Needs folder's path and so has to follow it. The folder itself isn't created here, which
    // lets a test see from its absence that nothing was recorded.
    const fs::path root = folder.path() / "status-calibration" / "lena";
    CaptureRecorder recorder;
};

TEST_F(CaptureTest, KeepsTheMatchWithoutItsNames) {
    const Json seen = parsed(R"({"frame_id": 5, "heroes": []})");
    ASSERT_TRUE(recorder.record_frame(place(), frame(200, start_ms, seen), 2));
    // This comes 400 ms after the first frame and shows the same frame_id, so it adds neither a
    // snapshot nor a health frame. The third, at 1020 ms and with a new id, adds both, which makes
    // two of each from three frames.
    ASSERT_TRUE(recorder.record_frame(place(), frame(201, start_ms + 400, seen), 0));
    ASSERT_TRUE(recorder.record_frame(place(), frame(260, start_ms + 1020, changed(seen, R"({"frame_id": 6})")), 0));
    ASSERT_TRUE(recorder.record_decision(place(), parsed(R"({"role": "JUNGLE", "sequenceNo": 9})"), start_ms + 1100));

    EXPECT_THAT(rows(stream::snapshots), SizeIs(2));
    EXPECT_THAT(rows(stream::health_frames), SizeIs(2));
    const auto events = rows(stream::events);
    ASSERT_THAT(events, SizeIs(4)) << "each once, though every frame has them all";
    EXPECT_EQ(events[2]["KillerName"], Json("Player7"));
    ASSERT_THAT(rows(stream::decisions), SizeIs(1));
    // The decision came with the number 9. The recorder counts by itself from 1 and uses its own
    // number in the id too.
    EXPECT_EQ(rows(stream::decisions)[0]["eventId"], Json("calibration:7001:1"));
    EXPECT_EQ(rows(stream::decisions)[0]["sequenceNo"], Json(1));
    for (const std::string_view name : stream::all) {
        const std::string text = read_file(root / "7001" / name).value();
        for (const test::NamedPlayer& player : test::named_players()) {
            EXPECT_FALSE(text.contains(player.name)) << name;
            EXPECT_FALSE(text.contains(player.tag)) << name;
        }
        // The metadata counts the rows without reading the streams, so both have to agree for
        // every stream.
        EXPECT_EQ(load_capture(place())->rows(name), rows(name).size());
    }
    const CaptureMeta meta = load_capture(place()).value();
    // The frames said MID; the decision's role came later and replaces it.
    EXPECT_EQ(meta.role, "JUNGLE");
    EXPECT_EQ(meta.end_sec, 260);
    // This is the 2 handed over with the first frame. Rows that were lost before the recorder saw
    // them still mark the capture as truncated.
    EXPECT_EQ(meta.dropped_rows, 2u);
    EXPECT_TRUE(meta.truncated);
    EXPECT_EQ(meta.players.known, 10u);
}

TEST_F(CaptureTest, WaitsForTheDiskAtItsBeginningAndItsEndAlone) {
    record(place(), 200, start_ms);
    // The counter runs on through all tests of the program, so the values after this one are
    // compared with it and not with fixed numbers.
    const int first = flushes;
    EXPECT_GT(first, 0);
    for (int second = 1; second < 5; ++second) record(place(), 200 + second, start_ms + second * 1000);
    ASSERT_TRUE(recorder.record_decision(place(), parsed(R"({"role": "JUNGLE"})"), start_ms + 5000));
    // Four more frames and a decision were written meanwhile without a single fsync, so recording
    // doesn't wait for the disk during the match.
    EXPECT_EQ(flushes, first);
    recorder.flush();
    const int last = flushes;
    EXPECT_GT(last, first);
    recorder.flush();
    EXPECT_EQ(flushes, last) << "nothing has come since";
}

TEST_F(CaptureTest, LeavesOutWhatIsNoMomentOfAMatch) {
    // A time below zero, a match without players and a missing time. Being left out is reported as
    // success, so a caller can't take such a moment for a failure of the disk.
    for (const char* snapshot : {R"({"gameData": {"gameTime": -1}, "allPlayers": [{}]})",
                                 R"({"gameData": {"gameTime": 5}, "allPlayers": []})", R"({"allPlayers": [{}]})"})
        EXPECT_TRUE(
            recorder.record_frame(place(), {std::make_shared<const Json>(parsed(snapshot)), {}, "MID", start_ms}, 0));
    EXPECT_TRUE(recorder.record_decision(place(), Json::object(), start_ms));
    EXPECT_FALSE(fs::exists(root)) << "a decision begins no capture";
}

TEST_F(CaptureTest, GoesOnAfterTheProgramHasEnded) {
    record(place(), 200, start_ms);
    // Remembers nothing of the first recorder, as after a restart, and has to find the capture on
    // the disk. The start stays at 200 instead of moving to 210.
    CaptureRecorder next;
    ASSERT_TRUE(next.record_frame(place(), frame(210, start_ms + 9000), 0));
    EXPECT_THAT(rows(stream::snapshots), SizeIs(2));
    EXPECT_EQ(load_capture(place())->start_sec, 200);

    // It ended, or the disk was full, before the capture could say whose it is.
    fs::create_directories(root / "7002");
    // The folder is there but has no metadata. It must be taken up as a new capture, or an
    // interruption at this point would block the match for good.
    ASSERT_TRUE(next.record_frame(place("7002"), frame(10, start_ms), 0));
    EXPECT_THAT(listed({}, start_ms + 9000), ElementsAre("7001", "7002"));

    fs::remove_all(root / "7002");
    // The same recorder has already written to this game, but must notice that the folder is gone
    // and begin anew. The start is now 20, not the remembered 10.
    ASSERT_TRUE(next.record_frame(place("7002"), frame(20, start_ms + 1000), 0));
    EXPECT_EQ(load_capture(place("7002"))->start_sec, 20) << "somebody has deleted it meanwhile";
}

TEST_F(CaptureTest, BelongsToItsPlayerFromItsFirstRow) {
    // Its first row can't be written.
    fs::create_directories(root);
    const auto full = std::make_shared<const Json>(changed(test::named_story_at(200), R"({"more": 1})"));
    // A folder under the stream's name makes it impossible to open the file for writing.
    fs::create_directories(root / "7001" / stream::snapshots);
    EXPECT_FALSE(recorder.record_frame(place(), {full, {}, "MID", start_ms}, 0));
    // The metadata is there although the first row failed, so it is written before the rows. In
    // the other order rows could be left behind without an owner, and such a folder is neither
    // listed nor cleared away.
    EXPECT_TRUE(load_capture(place()));
}

TEST_F(CaptureTest, StopsAtItsLimits) {
    record(place(), 200, start_ms);
    // Just the count is set, not the rows: 48,995 of the 49,000 that the three streams may have
    // together. That leaves 5 for snapshots and events, and those of the first frame are already
    // among them.
    change(place(), [](CaptureMeta& meta) { meta.counts["raw_hp_frames.ndjson"] = 49'000 - 5; });
    // A new recorder has to read the changed metadata from the disk.
    recorder = {};
    record(place(), 201, start_ms + 1000);
    const CaptureMeta full = load_capture(place()).value();
    EXPECT_EQ(full.rows(stream::snapshots) + full.rows(stream::events) + full.rows(stream::health_frames), 49'000u);
    EXPECT_TRUE(full.truncated);
    EXPECT_EQ(rows(stream::snapshots).size() + rows(stream::events).size(), 5u);

    Json large = test::named_story_at(300);
    // A snapshot of more than 3,145,728 bytes is dropped and counted, yet the recording itself
    // goes on and reports success.
    large.set("more", std::string(3 << 20, 'x'));
    ASSERT_TRUE(recorder.record_frame(place("7002"), {std::make_shared<const Json>(large), {}, "MID", start_ms}, 0));
    EXPECT_THAT(rows(stream::snapshots, "7002"), IsEmpty());
    EXPECT_EQ(load_capture(place("7002"))->dropped_rows, 1u);
    // After a kept snapshot, 300 ms would be too soon. This one passes because the dropped one
    // must not use up the second.
    ASSERT_TRUE(recorder.record_frame(place("7002"), frame(301, start_ms + 300), 0));
    EXPECT_THAT(rows(stream::snapshots, "7002"), SizeIs(1)) << "what was dropped doesn't take the second's place";
}

TEST_F(CaptureTest, TouchesNothingButItsOwnFiles) {
    record(place(), 200, start_ms);
    const fs::path elsewhere = folder.write("elsewhere.txt", "mine");
    fs::remove(root / "7001" / stream::events);
    fs::create_symlink(elsewhere, root / "7001" / stream::events);
    // Nine seconds later a sample is due, so it is the link that stops this frame and not the
    // beat. The file that the link points to must stay as it was.
    const auto recorded = CaptureRecorder().record_frame(place(), frame(210, start_ms + 9000), 0);
    ASSERT_FALSE(recorded);
    EXPECT_EQ(recorded.error().cause(), "link rejected");
    EXPECT_EQ(read_file(elsewhere).value(), "mine");

    fs::create_directory_symlink(folder.path(), root / "7002");
    struct Case {
        const char* name;
        std::string game_id;
        std::string_view error;
    };
    // An id has to be a plain number above 0 that fits into 64 bits, as it becomes the name of a
    // folder. The largest such number is accepted and merely not found; one more is invalid.
    const Case cases[] = {
        {"a link in place of the capture", "7002", "link rejected"},
        {"a way out", "../7001", "invalid capture id"},
        {"nothing", "", "invalid capture id"},
        {"zero", "0", "invalid capture id"},
        {"a sign", "+123", "invalid capture id"},
        {"too large", "18446744073709551616", "invalid capture id"},
        {"the largest", "18446744073709551615", "not_found"},
    };
    for (const Case& c : cases) {
        const auto loaded = load_capture(place(c.game_id));
        ASSERT_FALSE(loaded) << c.name;
        EXPECT_EQ(loaded.error().cause(), c.error) << c.name;
    }
    // A file name is taken from the known streams and nowhere else, even if it would stay inside
    // the folder.
    EXPECT_EQ(capture_file(root, "notes.txt").error().cause(), "invalid stream");
}

TEST_F(CaptureTest, IsReadOnlyByItsOwnerAndWhole) {
    record(place(), 200, start_ms);
    const fs::path file = root / "7001" / "capture-meta.json";
    const std::string good = read_file(file).value();
    EXPECT_TRUE(good.starts_with(R"({"schema_version":"status_calibration_capture_v1","scope":"tarnivel:lena")"))
        << good;
    // Gives the policy if the text could be read and the cause if not, so one comparison covers
    // both outcomes.
    const auto loaded = [&](const std::string& text) {
        replace_file(file, text).value();
        const auto meta = load_capture(place());
        return meta ? meta->collection_policy : meta.error().cause();
    };
    const Json record = parsed(good);
    EXPECT_EQ(loaded(good), policy::with_pictures);
    // Metadata without a policy is still read, and counts as by_hand, the one without pictures.
    EXPECT_EQ(loaded(changed(record, R"({"collection_policy": null})").to_text()), policy::by_hand);
    EXPECT_EQ(loaded(changed(record, R"({"scope": "tarnivel:other"})").to_text()), "capture owner mismatch");
    EXPECT_EQ(loaded(changed(record, R"({"game_id": "7002"})").to_text()), "capture owner mismatch");
    EXPECT_EQ(loaded(changed(record, R"({"privacy": null})").to_text()), "missing field `privacy`");
    // Spaces after the document are allowed in JSON, so just the size changes. 256 << 10, or
    // 262,144 bytes, is still accepted and one byte more is not.
    EXPECT_EQ(loaded(good + std::string((256 << 10) - good.size(), ' ')), policy::with_pictures);
    EXPECT_EQ(loaded(good + std::string((256 << 10) - good.size() + 1, ' ')), "oversized metadata");
    // The scope is put in a second time in front of the first. It is refused although both name
    // the same owner, because readers may differ in which of two equal keys they take.
    EXPECT_NE(loaded("{\"scope\":\"tarnivel:lena\"," + good.substr(1)), policy::with_pictures) << "two owners";
}

TEST_F(CaptureTest, OnlyTheLatestStay) {
    const test::MatchDataFolder data;
    test::settle_clock();
    // Makes further captures from a copy of game 1's metadata with another id and time, without
    // recording each one. Game 1 is recorded afresh if an earlier listing has deleted it, and the
    // folder has to exist before the metadata is stored in it.
    const auto begin = [&](std::string game_id, std::uint64_t at_ms) {
        const CapturePlace capture = place(std::move(game_id));
        if (!fs::exists(capture.root / "1")) record(place("1"), 100, start_ms);
        fs::create_directories(capture.folder());
        CaptureMeta meta = load_capture(place("1")).value();
        meta.game_id = capture.game_id;
        meta.updated_at_ms = at_ms;
        store_capture(capture, meta).value();
    };
    for (std::uint64_t game = 1; game <= 4; ++game) begin(std::to_string(game), start_ms + game);
    folder.write(root / "5" / "capture-meta.json", "{}");
    // The captures were changed 1 to 4 ms after the start, and the three latest stay. Number 5
    // can't be read, so it isn't listed but isn't deleted either.
    EXPECT_THAT(listed({}, start_ms), ElementsAre("4", "3", "2"));
    EXPECT_FALSE(fs::exists(root / "1"));
    EXPECT_TRUE(fs::exists(root / "5")) << "nobody knows whose it is";

    begin("1", start_ms + 1);
    // Number 1 is the oldest but is being recorded, so it takes one of the three places and 2 has
    // to go.
    EXPECT_THAT(listed("1", start_ms), ElementsAre("4", "3", "1")) << "the one that is being recorded stays";
    // Number 4 is a millisecond short of seven days, while number 3, changed a millisecond
    // earlier, has reached them and goes.
    EXPECT_THAT(listed({}, start_ms + 4 + 7 * day_ms - 1), ElementsAre("4"));
    // A file that isn't the capture's own keeps the whole folder from being deleted, though its
    // time is up. Once the file is gone, so is the capture.
    folder.write(root / "4" / "notes.txt", "mine");
    EXPECT_THAT(listed({}, start_ms + 4 + 7 * day_ms), ElementsAre("4")) << "something else is in there";
    fs::remove(root / "4" / "notes.txt");
    EXPECT_THAT(listed({}, start_ms + 4 + 7 * day_ms), IsEmpty());
}

TEST_F(CaptureTest, BecomesAPackageWithoutItsOwner) {
    record(place(), 200, start_ms);
    // Loads the metadata anew at each call, so the changes made below take effect.
    const auto package = [&] { return package_capture(place(), load_capture(place()).value()); };
    EXPECT_EQ(package().error().cause(), "calibration_capture_not_found") << "nothing was decided yet";
    ASSERT_TRUE(recorder.record_decision(place(), parsed(R"({"role": "JUNGLE"})"), start_ms));

    const Json attached = package().value();
    EXPECT_EQ(attached["fileName"], Json("status-calibration-7001.zip"));
    const std::string content = from_base64(*attached["contentBase64"].as_text()).value();
    EXPECT_EQ(attached["sha256"], Json(sha256_hex(content)));
    // The digest has to stay valid when the package is made again, so nothing that changes from
    // call to call may go into it.
    EXPECT_EQ(package().value(), attached) << "the same each time";
    const ZipReader archive = ZipReader::from_memory(content).value();
    std::vector<std::string> names;
    for (const ZipEntry& entry : archive.entries()) names.push_back(entry.name);
    // No health frames were recorded, and a stream without rows has no place in the package.
    EXPECT_THAT(names, ElementsAre("manifest.json", stream::decisions, stream::snapshots, stream::events));
    const Json manifest = parsed(archive.read("manifest.json", 1 << 20).value());
    EXPECT_EQ(manifest["schemaVersion"], Json("status_calibration_bundle_v2"));
    EXPECT_FALSE(manifest.to_text().contains("lena"));
    EXPECT_EQ(archive.read(stream::events, 1 << 20).value(), read_file(root / "7001" / stream::events).value());

    // The metadata names a picture that isn't in the folder. The package fails as a whole instead
    // of leaving it out in silence.
    change(place(),
           [](CaptureMeta& meta) { meta.minimap_snapshots.push_back(parsed(R"({"entry": "minimap_02.png"})")); });
    EXPECT_EQ(package().error().cause(), "calibration_storage_failed");
    change(place(), [](CaptureMeta& meta) { meta.collection_policy = policy::by_hand; });
    EXPECT_TRUE(package()) << "pictures aren't part of what was agreed";
    // Makes the file 121 << 20 bytes long, 126,877,696, without writing that much. The size alone
    // is enough for the refusal.
    fs::resize_file(root / "7001" / stream::snapshots, 121 << 20);
    EXPECT_EQ(package().error().cause(), "calibration_size_invalid");
}

TEST_F(CaptureTest, TakesNothingMoreOnceItsUploadIsSettled) {
    record(place(), 200, start_ms);
    const std::string digest(64, 'a'), report = "SC-" + std::string(24, 'b');
    // Puts an upload into the metadata by hand, with its expected size and the attempts so far, as
    // if the package had been sent.
    const auto begin_upload = [&](std::uint64_t size, std::uint32_t attempts) {
        change(place(), [&](CaptureMeta& meta) {
            meta.upload = {.request_id = "r", .sha256 = digest, .size = size, .attempts = attempts, .status = "retry"};
        });
    };
    // Reports the result at time 1000 and returns the new status with the wait from then on, or
    // the cause of a refusal. The wait is thus readable as a plain number of milliseconds.
    const auto told = [&](Json receipt, std::optional<std::uint64_t> status, std::string request = "r") {
        const auto noted =
            recorder.record_upload_result(place(), {std::move(request), std::move(receipt), status}, 1000);
        if (!noted) return noted.error().cause();
        const CaptureUpload upload = load_capture(place())->upload.value();
        return fmt::format("{} {}", upload.status, upload.next_retry_at_ms - 1000);
    };
    EXPECT_EQ(told({}, 500), "calibration_capture_not_found");
    begin_upload(0, 3);
    EXPECT_EQ(told({}, 500, "another"), "calibration_capture_not_found");
    // A 429 puts the next attempt off for a whole day, whatever the attempts. For a 503 after
    // three attempts it is 240,000 ms, four minutes; after nine it is an hour, and having no
    // status at all also leads to a retry.
    EXPECT_EQ(told({}, 429), "retry 86400000");
    EXPECT_EQ(told({}, 503), "retry 240000");
    begin_upload(0, 9);
    EXPECT_EQ(told({}, {}), "retry 3600000");
    record(place(), 201, start_ms + 1000);
    EXPECT_THAT(rows(stream::snapshots), SizeIs(2)) << "it still goes on";
    // A 413 says that the package is too large, which trying again won't change. The upload is
    // blocked, and the next frame is accepted without adding a row.
    EXPECT_EQ(told({}, 413), "blocked 3600000");
    record(place(), 202, start_ms + 2000);
    EXPECT_THAT(rows(stream::snapshots), SizeIs(2));

    begin_upload(5, 1);
    // Agrees with the upload in digest and size. The loop below spoils one field at a time, and a
    // report id in capital letters is refused as well.
    const Json receipt = Json::object({{"report_id", report},
                                       {"status", "success"},
                                       {"package_attached", true},
                                       {"package_sha256", digest},
                                       {"package_size_bytes", 5},
                                       {"retention_days", 30}});
    for (const char* wrong : {R"({"retention_days": 7})", R"({"package_attached": false})",
                              R"({"package_size_bytes": 6})", R"({"report_id": "SC-ABCDEFABCDEFABCDEFABCDEF"})"})
        EXPECT_EQ(told(changed(receipt, wrong), {}), "calibration_storage_failed") << wrong;
    EXPECT_TRUE(told(receipt, {}).starts_with("uploaded"));
    EXPECT_TRUE(told({}, 413).starts_with("uploaded")) << "a late failure takes nothing back";
    // The upload already has its report, so a receipt that is sound in itself but names another
    // one must not replace it.
    EXPECT_EQ(told(changed(receipt, R"({"report_id": "SC-cccccccccccccccccccccccc"})"), {}),
              "calibration_storage_failed");
}

}
}
