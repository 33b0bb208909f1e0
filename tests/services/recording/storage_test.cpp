#include <gmock/gmock.h>
#include <numeric>
#include "base/core/atomic_file.hpp"
#include "base/core/clock.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/recording/documents/json_documents.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/documents/session_documents.hpp"
#include "services/recording/lookup/open_recordings.hpp"
#include "services/recording/lookup/source_index.hpp"
#include "services/recording/storage/cleaned_documents.hpp"
#include "services/recording/storage/maintenance.hpp"
#include "services/recording/storage/session_cleanup.hpp"
#include "services/recording/storage/storage_report.hpp"
#include "support/captured.hpp"
#include "support/full_disk.hpp"
#include "support/parsed.hpp"
#include "support/recording/older_files.hpp"
#include "support/settled_clock.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

using test::make_older;
using testing::ElementsAre;

constexpr std::uint64_t gib = 1ull << 30, mib = 1ull << 20;

// Files of any size that take no room on the disk
struct Storage : testing::Test {
    void SetUp() override { test::settle_clock(); }

    void write(const fs::path& file, std::uint64_t size) const {
        fs::create_directories(file.parent_path());
        FileWriter::create(file).value();
        fs::resize_file(file, size);
    }

    // A match that was recorded to its end, in the documents that the recorder writes
    RecordingSession add_match(int days_old, const std::function<void(RecordingSession&)>& change = {}) const {
        RecordingSession session;
        session.id = fmt::format("game_{}{}", 7000 + days_old, session_suffix);
        session.folder = root / session.id;
        session.identity = {"tarnivel:a", "riot:me", 7000 + days_old};
        session.mode = CollectionMode::video_and_telemetry;
        session.sample_count = 1;
        session.video = planned_playback_video(session.folder, "balanced");
        session.video.status = "ready";
        session.video.frame_count = 9;
        session.scenes.scenes = {{.id = "kill_01", .kind = "kill", .score = 1}};
        write(session.video.path, gib);
        write(session.file(session_files::samples), mib);
        write(session.file("minimap_native_v1.mjpg"), 384 * mib);
        write(session.file("minimap_native_v1.jsonl"), 1000);
        if (change) change(session);
        const DocumentMoment end{"finished", GamePhase::end_of_game, "phase-exit", now};
        EXPECT_TRUE(write_scene_index(session, end));
        EXPECT_TRUE(write_session_manifest(session, end));
        EXPECT_TRUE(update_recording_source_index(session, "phase-exit", now));
        make_older(session.folder, days_old);
        return session;
    }

    std::vector<int> days_with(const fs::path& file) const {
        std::vector<int> days;
        for (int day = 0; day <= 60; ++day)
            if (fs::exists(root / fmt::format("game_{}{}", 7000 + day, session_suffix) / file)) days.push_back(day);
        return days;
    }

    test::TemporaryFolder place;
    test::Variable data{"APPDATA", place.path().string()};
    const fs::path root = recording_raw_root().value();
    const std::uint64_t now = system_clock().unix_ms_u64();
    const fs::path video = fs::path("scenes") / playback_file_name;
};

TEST_F(Storage, TheNewestMatchesKeepTheirVideos) {
    for (int day = 1; day <= 60; ++day) add_match(day);
    std::vector<int> newest(14);
    std::iota(newest.begin(), newest.end(), 1);

    Json options = automatic_maintenance_options();
    options.set("dryRun", true);
    const Json told = run_storage_maintenance(options, "");
    EXPECT_EQ(days_with(video).size(), 60u) << "a dry run deletes nothing";

    options.set("dryRun", false);
    const Json done = run_storage_maintenance(options, "");
    EXPECT_EQ(days_with(video), newest);
    EXPECT_EQ(days_with("minimap_native_v1.mjpg"), newest);
    EXPECT_EQ(days_with(session_files::manifest).size(), 60u);
    for (const char* key : {"removed", "cleanedSessions", "quotaCleanedSessions", "quotaSatisfied", "remainingBytes"})
        EXPECT_EQ(told[key], done[key]) << key;
    EXPECT_EQ(done["quotaSatisfied"], true);
    EXPECT_EQ(done["cleanedSessions"], 46);

    // What was cleaned hasn't become young, so the next match costs the oldest video and no other.
    add_match(0);
    run_storage_maintenance(automatic_maintenance_options(), "");
    std::iota(newest.begin(), newest.end(), 0);
    EXPECT_EQ(days_with(video), newest);
}

TEST_F(Storage, AClockThatIsWeeksAheadMakesNothingOld) {
    add_match(33);  // five days old in truth
    test::settle_clock(std::chrono::days(28));
    run_storage_maintenance(automatic_maintenance_options(), "");
    EXPECT_THAT(days_with(video), ElementsAre(33));
    test::settle_clock();
    run_storage_maintenance(automatic_maintenance_options(), "");
    EXPECT_THAT(days_with(video), ElementsAre());
}

TEST_F(Storage, ClipsOfReplaysCostNoRecording) {
    add_match(1);
    add_match(2);
    write(root / "replay/account/7001/scene/clip_1/video.webm", 25 * gib);
    const Json done = run_storage_maintenance(parsed(R"({"maxBytes":21474836480})"), "");
    EXPECT_THAT(days_with(video), ElementsAre(1, 2));
    EXPECT_EQ(done["quotaSatisfied"], true);
    EXPECT_TRUE(fs::exists(root / "replay/account/7001/scene/clip_1/video.webm"));
}

TEST_F(Storage, WhatIsInUseOrWorthKeepingStays) {
    const auto without_index = [](const RecordingSession& session) {
        fs::remove(session.file(session_files::scene_index));
    };
    const auto unfinished = [&](const RecordingSession& session, int days) {
        Json manifest = read_json(session.file(session_files::manifest)).value();
        manifest.set("lifecycleStatus", "recording");
        EXPECT_TRUE(write_recording_json(session.file(session_files::manifest), manifest));
        make_older(session.folder, days);
    };
    const RecordingSession ended = add_match(1), open = add_match(40);
    unfinished(add_match(0), 0);
    unfinished(add_match(39), 39);  // long dead
    without_index(add_match(38));
    const RecordingSession kept = add_match(37);
    Json index = read_json(kept.file(session_files::scene_index)).value();
    index.member("scenes").item(0).set("retention_state", "user_kept");
    EXPECT_TRUE(write_recording_json(kept.file(session_files::scene_index), index));
    make_older(kept.folder, 37);
    const fs::path outside = place.write("precious.mp4", "precious");
    fs::create_directory_symlink(place.path(), kept.file("scenes/link"));

    const OpenRecording recording(open.folder);
    const Json done = run_storage_maintenance(parsed(R"({"maxBytes":1})"), ended.id);
    EXPECT_THAT(days_with(video), ElementsAre(0, 1, 37, 38, 40));
    EXPECT_THAT(days_with(session_files::samples), ElementsAre(0, 1, 38, 40));
    EXPECT_TRUE(fs::exists(outside));
    EXPECT_EQ(done["quotaSatisfied"], false);
    EXPECT_EQ(done["skippedActiveSessions"], 3);
    std::map<std::string, std::string> sources;
    for (const Json& session : done["roots"][0]["sessions"].items())
        sources[session["sessionId"].to_text().substr(6, 4)] = session["activeSource"].as_text().value_or("");
    EXPECT_EQ(sources["7000"], "recent_manifest_or_creation");
    EXPECT_EQ(sources["7001"], "runtime");
    EXPECT_EQ(sources["7040"], "pending_video_finalizer");
}

TEST_F(Storage, DocumentsTellWhatIsLeft) {
    const RecordingSession session = add_match(40);
    run_storage_maintenance(Json::object(), "");
    Json manifest = read_json(session.file(session_files::manifest)).value();
    EXPECT_EQ(manifest["storageCleanup"]["videoRemoved"], true);
    EXPECT_EQ(manifest["storageCleanup"]["telemetryRemoved"], false) << "nobody asked for that";
    EXPECT_EQ(manifest["assets"]["items"]["playbackVideo"]["status"], "expired");
    EXPECT_EQ(manifest["assets"]["items"]["liveClientSamples"]["status"], "available");
    const Json scenes = read_json(session.file(session_files::scene_index)).value();
    EXPECT_EQ(scenes["playback_video"]["reason"], "removed_by_retention");
    EXPECT_EQ(scenes["scenes"][0]["video_exists"], false);
    EXPECT_EQ(scenes["scenes"][0]["retention_state"], "recommended") << "the scene itself is still worth a look";
    const Json entry = read_json(root / source_index_name).value()["sessions"][session.id];
    EXPECT_EQ(entry["videoReady"], false);
    EXPECT_TRUE(entry["videoPath"].is_null());
    EXPECT_EQ(entry["liveClientSamplesPath"], session.file(session_files::samples).string());

    run_storage_maintenance(parsed(R"({"include_telemetry":"Yes"})"), "");
    manifest = read_json(session.file(session_files::manifest)).value();
    EXPECT_EQ(manifest["assets"]["items"]["liveClientSamples"]["reason"], "removed_by_retention");
}

TEST_F(Storage, WhatDocumentsCouldNotTellTheyTellLater) {
    const test::CapturedLog log;
    const RecordingSession session = add_match(40);
    run_storage_maintenance(Json::object(), "");
    const auto noted = [&] { return read_json(session.file(session_files::manifest)).value()["storageCleanup"]; };
    {
        const test::FullDisk disk;
        run_storage_maintenance(parsed(R"({"includeTelemetry":true})"), "");
    }
    EXPECT_FALSE(fs::exists(session.file(session_files::samples)));
    EXPECT_EQ(noted()["telemetryRemoved"], false);
    EXPECT_EQ(log.count("documents don't tell of the clean-up yet"), 1);
    run_storage_maintenance(Json::object(), "");
    EXPECT_EQ(noted()["telemetryRemoved"], true);
    const Json once = noted();
    run_storage_maintenance(Json::object(), "");
    EXPECT_EQ(noted(), once);
}

TEST_F(Storage, TheProgramCanEndWhileMuchIsToBeCleaned) {
    add_match(40);
    std::stop_source ending;
    ending.request_stop();
    const Json done =
        run_storage_maintenance(parsed(R"({"maxBytes":1})"), "", Scope(system_clock(), ending.get_token()));
    EXPECT_THAT(days_with(video), ElementsAre(40));
    EXPECT_EQ(done["quotaSatisfied"], false);
}

TEST_F(Storage, OptionsAreReadLeniently) {
    const std::tuple<const char*, std::uint64_t, std::uint64_t, bool> cases[] = {
        {"{}", 30, 20 * gib, false},
        {"null", 30, 20 * gib, false},
        {R"({"retentionDays":0,"maxBytes":0})", 1, 1, false},
        {R"({"retentionDays":10000,"dryRun":"Yes"})", 3650, 20 * gib, true},
        {R"({"retentionDays":"+45","dryRun":"maybe","dry_run":true})", 45, 20 * gib, true},
        {R"({"retentionDays":"4 weeks","retention_days":9,"dryRun":"off","dry_run":true})", 9, 20 * gib, false}};
    for (const auto& [options, days, bytes, dry] : cases) {
        const Json done = run_storage_maintenance(parsed(options), "");
        EXPECT_EQ(done["retentionDays"], days) << options;
        EXPECT_EQ(done["maxBytes"], bytes) << options;
        EXPECT_EQ(done["dryRun"], dry) << options;
    }
}

TEST_F(Storage, TheReportCountsEachFileOnce) {
    EXPECT_EQ(build_recording_storage_policy("")["roots"][0]["exists"], false);
    const RecordingSession session = add_match(40);
    add_match(3);
    place.write("elsewhere/x", "x");
    fs::create_directory_symlink(place.path() / "elsewhere", session.file("link"));
    write(session.file("scene_frames/a.png"), 5);
    write(session.file("scenes/coach_notes.jsonl"), 7);
    make_older(session.folder, 40);

    const Json policy = build_recording_storage_policy("");
    EXPECT_EQ(policy["sessionCount"], 2);
    EXPECT_EQ(policy["cleanupCandidateCount"], 1);
    EXPECT_GT(policy["availableFreeBytes"].as_u64().value_or(0), 0u);
    const Json& totals = policy["totals"];
    EXPECT_EQ(totals["sceneAssetBytes"], 2 * gib);
    EXPECT_EQ(totals["frameBytes"], 5);
    EXPECT_EQ(totals["coachNotesBytes"], 7);
    EXPECT_EQ(totals["telemetryBytes"], 2 * mib);
    EXPECT_EQ(totals["otherBytes"], 2 * (384 * mib + 1000));
    std::uint64_t sum = 0;
    for (const auto& [key, value] : totals.members())
        if (key != "bytes" && key != "files") sum += *value.as_u64();
    EXPECT_EQ(totals["bytes"], sum);
    EXPECT_EQ(build_recording_storage_policy(session.id)["cleanupCandidateCount"], 0);

    const Json newest = scan_recording_storage(1);
    EXPECT_EQ(newest["sessionCount"], 2);
    EXPECT_EQ(newest["recent"].size(), 1u);
    EXPECT_EQ(newest["recent"][0]["gameId"], 7003);
    EXPECT_EQ(newest["recent"][0]["playbackFileBytes"], gib);
}

TEST_F(Storage, AnIndexEntryLosesWhatIsGone) {
    const std::string manifest = place.write("manifest.json", "{}").string();
    Json entry = Json::object({{"manifestPath", " " + manifest + " "},
                               {"coachNotesPath", "/nowhere"},
                               {"coachNotesReady", true},
                               {"liveClientTelemetryReady", false}});
    check_source_entry_integrity(entry, 5);
    EXPECT_EQ(entry["manifestPath"], manifest);
    EXPECT_EQ(entry["plannedPaths"], Json::object({{"manifest", manifest}, {"coachNotes", "/nowhere"}}));
    EXPECT_TRUE(entry["coachNotesPath"].is_null());
    EXPECT_EQ(entry["coachNotesReady"], false);
}

TEST(StorageLimits, AVideoNeedsRoomToBeginAndLessToGoOn) {
    EXPECT_FALSE(free_space_allows_playback_video({}));
    EXPECT_FALSE(free_space_allows_playback_video(5 * gib - 1));
    EXPECT_TRUE(free_space_allows_playback_video(5 * gib));
    const std::tuple<const char*, const char*, std::uint64_t, bool> cases[] = {
        {"recording", "ok", gib, true},
        {"recording", "ok", gib - 1, false},
        {"ready", "ok", 5 * gib - 1, false},
        {"failed", "stopped_low_disk_space", 100 * gib, false},
        {"failed", "not stopped_low_disk_space", 100 * gib, true}};
    for (const auto& [status, reason, free, allowed] : cases)
        EXPECT_EQ(disk_space_allows_scene_snapshot({.status = status, .reason = reason}, free), allowed) << reason;
}

}
}
