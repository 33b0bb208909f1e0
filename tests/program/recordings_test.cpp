/*
 * Checks that the program records a running match into a folder under data/raw, and what is kept
 * there when the disk fills up or the program ends in mid-match. The fixture reads the files from
 * outside while the program still writes them, so its checks poll: has_samples waits for the
 * sample file to grow, is_finished for the manifest. The final contents are compared after the
 * manifest says finished.
 */
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "services/lcu/client_http.hpp"
#include "services/recording/minimap/review_track.hpp"
#include "services/recording/replay/recorded_rows.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/sidecar/scripted_sidecar.hpp"
#include "support/small_disk.hpp"

namespace tarnivel::test {
namespace {

using testing::SizeIs;

struct Recordings : CoachedMatch {
    // Sorted by name, so front and back don't depend on the order the file system gives. Without a
    // raw folder the list is empty rather than an error.
    std::vector<fs::path> folders() const {
        std::vector<fs::path> found;
        std::error_code none;
        for (const auto& entry : fs::directory_iterator(profile.data_folder() / "data/raw", none))
            if (entry.is_directory()) found.push_back(entry.path());
        std::ranges::sort(found);
        return found;
    }
    // A manifest that is missing or can't be read gives null, so is_finished simply tries again.
    static Json manifest(const fs::path& folder) { return read_json(folder / "manifest.json").value_or(Json()); }
    // Counts line ends, so a last line still being written doesn't count yet.
    static std::size_t samples(const fs::path& folder) {
        const std::string lines = read_file(folder / "live_client_samples.jsonl").value_or("");
        return static_cast<std::size_t>(std::ranges::count(lines, '\n'));
    }
    bool has_samples(std::size_t recordings, std::size_t count) const {
        // The number of folders is compared first, because back must not be called on an empty
        // list.
        return eventually([&] { return folders().size() == recordings && samples(folders().back()) >= count; });
    }
    // What shaped the coach can be put together for every sample, although most of it is written only once.
    static void expect_replay_context(const fs::path& folder) {
        const Json archive = read_json(folder / "replay_context.json").value();
        // Reading as whole joins each sample with its archived context. The count must match the
        // lines in the file, which works up to the 10'000 asked for here.
        const auto whole = recording::read_recorded_samples(folder / "live_client_samples.jsonl", 10'000,
                                                            recording::RecordContent::whole);
        EXPECT_EQ(whole.size(), samples(folder));
        for (const Json& sample : whole) {
            const Json& context = sample["replayContext"];
            EXPECT_EQ(context["snapshotId"], archive["lastSnapshotId"]);
            EXPECT_TRUE(context["references"].contains("questPlan")) << "what the coach knew";
            EXPECT_EQ(context["identity"]["queueId"], Json(420));
        }
        // The hash is taken over the parsed and newly written text, not over the bytes of the
        // file, so its layout doesn't matter.
        for (const Json& catalogue : archive["snapshots"][text_of(archive["lastSnapshotId"])]["catalogs"].items())
            EXPECT_EQ(sha256_hex(read_json(folder / text_of(catalogue["file"])).value().to_text()),
                      text_of(catalogue["canonicalSha256"]));
    }
    void end_match() { client.update(lcu::resource::gameflow_phase, "EndOfGame"); }
    static bool is_finished(const fs::path& folder) {
        return eventually([&] { return manifest(folder)["lifecycleStatus"] == Json("finished"); });
    }
};

TEST_F(Recordings, AMatchLeavesAFolderOfItsOwn) {
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    begin_match();
    play_on(200);
    ASSERT_TRUE(has_samples(1, 3));
    end_match();
    const fs::path recording = folders().front();
    ASSERT_TRUE(is_finished(recording));

    EXPECT_THAT(recording.filename().string(), testing::StartsWith("game_7001_telemetry_"));
    const Json told = manifest(recording);
    EXPECT_EQ(told["stopReason"], Json("phase-exit"));
    EXPECT_EQ(told["truncated"], Json(false));
    EXPECT_EQ(told["queueId"], Json(420));
    EXPECT_EQ(told["sampleCount"], Json(samples(recording)));
    EXPECT_THAT(folders(), SizeIs(1));
    expect_replay_context(recording);
}

TEST_F(Recordings, KeepWhatTheMinimapShowed) {
    ScriptedSidecar sidecar;
    const Variable executable("TARNIVEL_OSTREL_EXE", sidecar.program().string());
    sidecar.show(parsed(R"({"minimap": {"enabled": true, "box": [980, 420, 1280, 720]},
        "minimap_champions": [{"champion": "ahri", "confidence": 0.9,
                               "game_coord": {"x": 7400, "y": 7300, "xy_valid": true}}]})"));
    const ScriptedGameWindow window({0, 0, 1280, 720}, display.name());
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    // The game stands at 200 s before the match begins, the other way round than in the other
    // tests, because no frame below may be earlier than 200'000 ms.
    play_on(200);
    begin_match();
    // Builds the track from the folder alone, without asking the program, so it serves both during
    // the match and after it.
    const auto track_of = [](const fs::path& recording) {
        const Json entry = Json::object({{"sessionId", recording.filename().string()},
                                         {"sceneIndexPath", (recording / "scene_index.json").string()}});
        return recording::build_review_minimap_track(7001, {&entry, 1});
    };
    ASSERT_TRUE(eventually(
        [&] { return folders().size() == 1 && track_of(folders()[0])["segments"][0]["frames"].size() >= 8; }));
    end_match();
    ASSERT_TRUE(is_finished(folders()[0]));
    const Json track = track_of(folders()[0]);
    EXPECT_EQ(track["segments"].size(), 1u);
    for (const Json& frame : track["segments"][0]["frames"].items()) {
        EXPECT_GE(frame[0].as_u64(), 200'000u);
        EXPECT_EQ(frame[3], parsed(R"([["ahri", 7400, 7300, 0.9]])"));
    }
}

TEST_F(Recordings, AFullDiskCostsOnlyWhatFindsNoRoom) {
    // The small disk holds just the raw folder; the rest of the profile keeps its room.
    const SmallDisk disk(profile.data_folder() / "data/raw");
    if (!disk.is_there()) GTEST_SKIP() << "this system allows tests no disk of their own";
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    begin_match();
    play_on(200);
    ASSERT_TRUE(has_samples(1, 2));
    disk.fill();
    const std::string_view question = "GET /liveclientdata/allgamedata";  // once a second
    // Counts questions instead of seconds, so that on a slow machine, too, the game has been asked
    // ten more times while the disk is full.
    const int asked = game.times_seen(question);
    ASSERT_TRUE(eventually([&] { return game.times_seen(question) >= asked + 10; }));
    const std::size_t kept = samples(folders().front());
    disk.make_room();
    ASSERT_TRUE(has_samples(1, kept + 2));
    end_match();
    const fs::path recording = folders().front();
    ASSERT_TRUE(is_finished(recording));

    for (const char* name : {"live_client_samples.jsonl", "runtime_decision_events.jsonl", "minimap_life_v1.jsonl"}) {
        // A write cut short must not leave half a line, so each line has to parse. The number goes
        // up before it is compared: the first record needs sampleIndex 1, and samples lost to the
        // full disk may leave no gap in the numbering.
        std::istringstream lines(read_file(recording / name).value_or(""));
        std::uint64_t number = 0;
        for (std::string line; std::getline(lines, line);) {
            const auto record = parse_json(line);
            ASSERT_TRUE(record) << name << ": " << line;
            ++number;
            if (record->contains("sampleIndex")) {
                EXPECT_EQ((*record)["sampleIndex"], Json(number));
            }
        }
    }
    EXPECT_EQ(manifest(recording)["sampleCount"], Json(samples(recording)));
    EXPECT_THAT(folders(), SizeIs(1));
}

TEST_F(Recordings, AMatchThatFindsNoRoomIsNamedNowAndAfterARestart) {
    // This time the whole data folder is on the small disk, settings included.
    const SmallDisk disk(profile.data_folder());
    if (!disk.is_there()) GTEST_SKIP() << "this system allows tests no disk of their own";
    const auto shows_why = [](StartedProgram& program) {
        program.evaluate("main", "location.hash = '/settings/recording'; true");
        program.wait_until("main",
                           "document.body.innerText.includes('The disk is nearly full, so the match has no "
                           "video.')");
    };
    const auto stored = [&] { return read_json(profile.data_folder() / "settings.json").value(); };
    {
        StartedProgram program = start(parsed(R"({"clientLocale": "en-US", "recordingDefaultOn": {}})"));
        program.wait_for("main_ready");
        const Json chosen = Json::object({{"quality", "480p20"},
                                          {"directory", (profile.data_folder() / "Tarnivel").string()},
                                          {"autoCleanup", true},
                                          {"maxStorageGiB", 20}});
        program.invoke("main", "recording_save_setup",
                       Json::object({{"payload", Json::object({{"preferences", chosen}, {"enabled", true}})}}));
        disk.fill();
        begin_match();
        play_on(200);
        shows_why(program);
        // The page already tells the reason, but the full disk has kept the notice out of the
        // file; a missing member reads as null.
        EXPECT_EQ(stored()["recordingDefaultOn"]["diskNotice"], Json());
        disk.make_room();
        // The notice is written once there is room. The program is ended after that, or the next
        // start might find none.
        ASSERT_TRUE(eventually([&] { return stored()["recordingDefaultOn"]["diskNotice"] == Json("lowDisk"); }));
        ASSERT_TRUE(program.process().end());
        program.wait_for_end();
    }
    // The new start gets the settings as read back from the file. The disk has room now, so the
    // reason has to come from the stored lowDisk.
    StartedProgram program = start(stored());
    program.wait_for("main_ready");
    shows_why(program);
}

TEST_F(Recordings, AKilledProgramLosesNothing) {
    {
        StartedProgram program = start(Json::object());
        program.wait_for("main_ready");
        begin_match();
        play_on(200);
        ASSERT_TRUE(has_samples(1, 3));
        // The match isn't ended before this, so the recording is left open.
        ASSERT_TRUE(program.process().end());
        program.wait_for_end();
    }
    // Remembered while it is the single folder; the second start adds another that sorts after it.
    const fs::path first = folders().front();
    StartedProgram program = start(Json::object());
    program.wait_for("main_ready");
    // The client still reports the match, so the new program records it in a second folder. The
    // first one has to be closed as well: finished, with interrupted as its reason, truncated set,
    // and a count that equals the lines in its file.
    ASSERT_TRUE(has_samples(2, 1));
    end_match();
    for (const fs::path& recording : folders()) EXPECT_TRUE(is_finished(recording)) << recording;
    EXPECT_EQ(manifest(first)["stopReason"], Json("interrupted"));
    EXPECT_EQ(manifest(first)["truncated"], Json(true));
    EXPECT_EQ(manifest(first)["sampleCount"], Json(samples(first)));
    EXPECT_EQ(manifest(folders().back())["stopReason"], Json("phase-exit"));
}

}
}
