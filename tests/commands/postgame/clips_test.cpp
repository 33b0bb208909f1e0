/*
 * Exercises replay clips from wished window to exported file: the arithmetic and ids first, then
 * the job list, the match store, the files on disk and the game's replay setting. Most helpers
 * flatten a result into either its value as text or its error code, so one string comparison
 * covers success and failure. The stored-clip tests share one account, match and scene manifest,
 * which the fixture writes before anything is filmed. Two tests race threads on purpose and read
 * the outcome only after these have joined.
 */
#include <gtest/gtest.h>
#include <thread>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "commands/postgame/clips/clip_jobs.hpp"
#include "commands/postgame/clips/clip_store.hpp"
#include "commands/postgame/clips/replay_setting.hpp"
#include "commands/postgame/clips/scene_clips.hpp"
#include "commands/postgame/scenes/clip_evidence.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/match_store/replay_clips.hpp"
#include "services/match_store/replay_retention.hpp"
#include "support/client_link/running_link.hpp"
#include "support/parsed.hpp"
#include "support/settled_clock.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::commands {
namespace {

TEST(ClipWindow, IsOfAFitLength) {
    struct Case {
        WishedWindow wished;
        double duration;
        ClipWindow expected;
    };
    const std::optional<double> none;
    // Lengths are held between 20 and 45 seconds and kept around the centre: 100 to 200 has its
    // centre at 150 and becomes 127.5 to 172.5, while 10 to 12 grows to 1 to 21. A window that
    // overruns the end is shifted before it is shortened: 50 to 60 in a video of 55 becomes 35 to
    // 55. With no times the length is 30, and a duration of 0 sets no bound. The negative start in
    // the last case voids the wished length, so 30 seconds are laid around 30.
    const Case cases[] = {
        {{100, 200, none}, 1000, {127.5, 172.5}}, {{100, 200, 150}, 1000, {127.5, 172.5}},
        {{10, 12, none}, 1000, {1, 21}},          {{0, 30, none}, 25, {0, 25}},
        {{50, 60, none}, 55, {35, 55}},           {{5, 8, none}, 10, {0, 10}},
        {{none, none, none}, 0, {0, 30}},         {{none, none, 990}, 1000, {970, 1000}},
        {{-5, 12, 30}, 1000, {15, 45}},
    };
    for (const Case& c : cases) {
        const ClipWindow window = normalize_clip_window(c.wished, c.duration);
        EXPECT_EQ(fmt::format("{} {}", window.start, window.end),
                  fmt::format("{} {}", c.expected.start, c.expected.end));
    }
}

TEST(ClipWindow, HasTheTimesOfWhatHappens) {
    // Times come under several keys and units: the timestamp 154000 is in milliseconds and gives
    // 154. The scene's own 150 is a marker too, and 150.03 so close to it adds no second one. 190
    // lies outside 130 to 170, and the null is passed over.
    const Json scene = parsed(
        R"({"game_time":150,"official_events":[{"t_s":160},{"timestamp":154000},{"t_s":150.03},{"gameTime":"154.04"},
            {"t_s":90000},{"t_s":null},{"t_s":190}]})");
    EXPECT_EQ(marker_times(scene, {130, 170}), (std::vector<double>{150, 154, 160}));
}

TEST(ClipIds, NameOneFolderForEachScene) {
    const auto read = [](const char* payload) {
        const auto id = read_clip_id(parsed(payload));
        return id ? fmt::format("{} {} {}", id->game_id, id->scene, id->clip) : id.error().text();
    };
    // Both spellings of the keys are read, a game id may be text or a number, and spaces around an
    // id are trimmed.
    EXPECT_EQ(read(R"({"gameId":"7","sceneId":" a ","clipId":"clip_1_0"})"), "7 a clip_1_0");
    EXPECT_EQ(read(R"({"game_id":7,"scene_id":"a","clip_id":"clip_1/.."})"), "invalid_replay_clip");
    // A bad gameId is an error at once; the good game_id beside it is not used instead.
    EXPECT_EQ(read(R"({"gameId":4.5,"game_id":7})"), "invalid_game_id");
    EXPECT_EQ(read(R"({"gameId":7,"sceneId":"a\tb"})"), "invalid_scene_id");

    // A scene id becomes part of a path, so leading dots must not survive and a name made of dots
    // alone gets a plain prefix.
    EXPECT_EQ(scene_folder_name("...").substr(0, 6), "scene_");
    EXPECT_EQ(scene_folder_name("../a 击").substr(0, 5), "_a___");
    // Replacing the forbidden characters alone would turn both ids into a_b, and two scenes would
    // share a folder. The name therefore has to carry something more that depends on the whole id.
    EXPECT_NE(scene_folder_name("a b"), scene_folder_name("a/b"));
    EXPECT_EQ(scene_folder_name(std::string(256, 'a')).size(), 83u);
}

struct Jobs : testing::Test {
    std::stop_source add(const char* id) {
        // Copies of a stop_source share one stop state, so the returned one shows whether the job
        // list has asked this job to stop.
        std::stop_source cancel;
        const auto added = jobs.add(Json::object({{"jobId", id}, {"status", "preparing_replay"}}), cancel);
        EXPECT_TRUE(added) << added.error().text();
        return cancel;
    }
    std::string told(std::string_view id) const {
        const auto job = jobs.get(id);
        return job ? std::string((*job)["status"].as_text().value_or("")) : job.error().text();
    }
    // Must stay above jobs, because members are initialised in the order of their declaration and
    // jobs is built with the clock.
    const ManualClock clock;
    ClipJobs jobs{clock};
};

TEST_F(Jobs, AreDoneOneAfterTheOther) {
    // Only one job may be under way, so each must end before the next is added. Of the 17 ended
    // ones the first is forgotten and job_1 is still known, so 16 are kept.
    for (int i = 0; i < 17; ++i) {
        add(fmt::format("job_{}", i).c_str());
        EXPECT_EQ(jobs.add(Json::object({{"jobId", "next"}}), {}).error().text(), "replay_clip_job_busy");
        jobs.fail_with(fmt::format("job_{}", i), "replay_seek_timeout");
    }
    EXPECT_EQ(told("job_0"), "replay_clip_job_not_found");
    EXPECT_EQ(told(" job_1 "), "failed");
    EXPECT_EQ(told("  "), "invalid_replay_clip_job");
    // Cancelling an ended job is no error: it hands back the job as it ended, with its code.
    EXPECT_EQ(jobs.cancel("job_1").value()["errorCode"], "replay_seek_timeout") << "it has ended already";
}

TEST_F(Jobs, OnlyEndOnceTheyAreCancelled) {
    const std::stop_source cancel = add("job");
    jobs.report("job", "seeking", 0.25);
    const Json now = jobs.cancel("job").value();
    EXPECT_EQ(now["status"], "cancelling");
    EXPECT_EQ(now["cancellable"], false);
    EXPECT_TRUE(cancel.stop_requested());
    // A report from a recorder that has not yet noticed the stop must not turn the job back into a
    // running one.
    jobs.report("job", "recording_video", 0.4);
    EXPECT_EQ(told("job"), "cancelling");
    // This code ends the job as cancelled and not as failed, and a late report after it changes
    // nothing.
    jobs.fail_with("job", "replay_clip_cancelled");
    jobs.report("job", "recording_video", 0.4);
    EXPECT_EQ(told("job"), "cancelled");
}

TEST_F(Jobs, AreNeverCancelledForEver) {
    for (int round = 0; round < 1000; ++round) {
        const std::string id = fmt::format("job_{}", round);
        // Adding works only because the job of the round before has ended; one stuck in cancelling
        // would make every later add fail as busy.
        add(id.c_str());
        {
            // Completing and cancelling race. If cancelling comes first, completing must still end
            // the job; if it comes second, it must leave the ended job alone and yet succeed. The
            // threads join at the closing brace, so the status below is final.
            std::jthread recorder([&] { jobs.complete(id, Json::object()); });
            std::jthread player([&] { EXPECT_TRUE(jobs.cancel(id)); });
        }
        ASSERT_EQ(told(id), "completed");
    }
}

// Of a match whose scenes are stored
struct StoredClips : lcu::ScriptedLink, testing::Test {
    StoredClips() { store_scenes(); }
    // Writes the manifest without any clips, so calling it again wipes the clips shown in the
    // scenes until refresh_scene_clips puts them back.
    static void store_scenes() {
        const Json scenes = parsed(
            R"({"schemaVersion":"postgame_scene_manifest_v1","gameId":7,"scenes":[{"scene_id":"s"},{"scene_id":"other"}]})");
        match_store::store_derived_product(
            account, 7, match_store::product_of_itself("scene_manifest", "postgame_scene_manifest_v1", scenes))
            .value();
    }
    static Json scene() {
        return match_store::read_derived_product(account, 7, "scene_manifest").value().value()["scenes"][0];
    }
    ClipRequest request(const char* clip) {
        const fs::path data = app_data_dir().value();
        return {.replay = {link, connection, 7},
                .account = account,
                .id = {{7, "s"}, clip},
                .data_folder = data,
                .clips_folder = data / match_store::replay_clips_folder,
                .window = {100, 130}};
    }
    Json film(const char* clip) {
        const ClipRequest wanted = request(clip);
        // The name of the clip is also the content of its video, so the size of 6 given below
        // holds for names of six letters such as clip_1. The file has to be written first, since
        // fs::canonical fails on a path that does not exist.
        const fs::path video = wanted.folder() / "7.webm";
        replace_file(video, clip).value();
        const Json record = describe_clip(wanted, {.video = fs::canonical(video), .size = 6}, Json(), 5).value();
        return store_clip(wanted, record).value();
    }
    static constexpr const char* account = "riot:p-1";
};

TEST_F(StoredClips, ShowInTheirSceneUntilTheyAreCleanedUp) {
    const Json clip = film("clip_1");
    // The stored path is relative to the data folder, not absolute.
    EXPECT_EQ(clip["filePath"],
              (request("clip_1").folder() / "7.webm").lexically_relative(app_data_dir().value()).string());
    EXPECT_EQ(scene()["clips"], Json::array({clip}));
    EXPECT_EQ(scene()["asset_state"], "video_ready");
    EXPECT_TRUE(with_replay_clip_urls(clip)["fileUrl"].is_text());

    test::settle_clock();
    // Has to be added before the retention runs: the listener is what carries the removal over
    // into the scene.
    match_store::clips_cleaned_up().add(forget_cleaned_clips);
    // Dates all artifacts far back, so that the clip just filmed is old enough to be removed.
    match_store::open_match_data_hub()->run("UPDATE artifact_refs SET created_at = 1").value();
    // The video is one of the two; the other was left beside it when the clip was stored. The
    // scene keeps its entry, now marked as expired.
    EXPECT_EQ(match_store::run_replay_artifact_retention().value()["removedFiles"], 2);
    EXPECT_EQ(scene()["asset_state"], "expired");
    EXPECT_EQ(scene()["clips"][0]["status"], "expired");
    EXPECT_FALSE(fs::exists(request("clip_1").folder()));
}

// The player keeps one clip while another one of the same match is stored, and a review writes its scenes anew.
TEST_F(StoredClips, AreShownAsTheyAre) {
    const Json first = film("clip_1"), second = film("clip_2");
    // Each thread changes the store first and refreshes the scene afterwards. Whichever refresh
    // comes last must therefore show both clips, with only the first one protected.
    for (int round = 0; round < 50; ++round) {
        match_store::store_replay_clip(account, 7, first, {}).value();
        {
            std::jthread recorder([&] {
                match_store::store_replay_clip(account, 7, second, {}).value();
                refresh_scene_clips(account, 7).value();
            });
            std::jthread player([&] {
                // Yields 0 to 49 times, depending on the round, so that keeping the clip falls at
                // different moments of the other two threads' work.
                for (int wait = round % 50; wait > 0; --wait) std::this_thread::yield();
                match_store::set_replay_clip_retention(account, 7, "s", "clip_1").value().value();
                refresh_scene_clips(account, 7).value();
            });
            std::jthread review([&] {
                store_scenes();
                refresh_scene_clips(account, 7).value();
            });
        }
        const Json clips = scene()["clips"];
        ASSERT_EQ(clips.size(), 2u) << round;
        for (const Json& clip : clips.items())
            ASSERT_EQ(clip["protected"], clip["clipId"] == first["clipId"]) << round << clips.to_text();
    }
}

struct ClipFiles : testing::Test {
    static Json clip_of(std::string_view path, std::string_view content) {
        // The hash is given in capitals, so a match also proves that the comparison ignores case.
        return Json::object(
            {{"status", "completed"}, {"filePath", path}, {"sha256", ascii_upper(sha256_hex(content))}});
    }
    std::string find(const Json& clip) const {
        const auto found = find_clip_video(data.path(), clip);
        return found ? found->filename().string() : found.error().text();
    }
    // Declared before the video, whose initialiser already writes into this folder.
    test::TemporaryFolder data, elsewhere;
    const fs::path video = data.write("data/raw/replay/a/7/s/clip_1/v.webm", "video");
    const std::string path = "data/raw/replay/a/7/s/clip_1/v.webm";
};

TEST_F(ClipFiles, AreOnlyWhatWasFilmed) {
    data.write("data/raw/match.webm", "video");
    data.write("data/raw/replay/notes.txt", "video");
    EXPECT_EQ(find(clip_of(path, "video")), "v.webm");
    EXPECT_EQ(find(clip_of(path, "other")), "replay_clip_export_integrity_mismatch");
    // All of these exist and hold the right content, so the hash cannot be what rejects them: an
    // absolute path, one that climbs out with two dots, one outside the replay folder and one that
    // is no video.
    for (const std::string& wrong : {video.string(), std::string("data/raw/replay/../match.webm"),
                                     std::string("data/raw/match.webm"), std::string("data/raw/replay/notes.txt")})
        EXPECT_EQ(find(clip_of(wrong, "video")), "replay_clip_export_source_invalid") << wrong;
    EXPECT_EQ(find(clip_of("data/raw/replay/none.webm", "video")), "replay_clip_asset_missing");
    EXPECT_EQ(find(parsed(R"({"status":"expired"})")), "replay_clip_expired");
    EXPECT_EQ(find(Json()), "replay_clip_not_ready");
}

TEST_F(ClipFiles, AreCopiedWhereNothingIsLost) {
    // The content only determines the hash that is expected; what gets copied is the same video
    // each time.
    const auto save = [&](const fs::path& target, std::string_view content = "video") {
        const auto saved = export_clip_video(data.path(), video, sha256_hex(content), target);
        return saved ? read_file(target).value() : saved.error().text();
    };
    const fs::path target = elsewhere.write("mine.webm", "old");
    // The hash is checked before the target is replaced, so the player's old file outlives a
    // failed export.
    EXPECT_EQ(save(target, "damaged"), "replay_clip_export_integrity_mismatch");
    EXPECT_EQ(read_file(target).value(), "old");
    EXPECT_EQ(save(target), "video");
    EXPECT_EQ(save(elsewhere.path() / "new/mine.webm"), "video");
    EXPECT_EQ(save(video), "replay_clip_export_target_is_source");
    EXPECT_EQ(save(data.path() / "data/raw/replay/new/mine.webm"), "replay_clip_export_target_is_managed");
    // The link lies outside the managed folder but points at a clip inside it. Exporting has to
    // replace the link itself; writing through it would overwrite the other clip.
    const fs::path other = data.write("data/raw/replay/a/7/s/clip_2/v.webm", "another clip");
    fs::create_symlink(other, elsewhere.path() / "link.webm");
    EXPECT_EQ(save(elsewhere.path() / "link.webm"), "video");
    EXPECT_EQ(read_file(other).value(), "another clip");
}

TEST_F(ClipFiles, GoWhenTheProgramWasKilledOverThem) {
    // A manifest marks a clip folder as complete, even with no video in it. The folder clip_1 has
    // only its video and goes; notes has no manifest either, but is not named like a clip and
    // stays.
    const fs::path complete = data.write("data/raw/replay/a/7/s/clip_2/replay_clip_manifest_v1.json", "{}");
    const fs::path other = data.write("data/raw/replay/a/7/s/notes/v.webm", "x");
    remove_unfinished_clips(data.path() / "data/raw/replay");
    EXPECT_FALSE(fs::exists(video.parent_path()));
    EXPECT_TRUE(fs::exists(complete));
    EXPECT_TRUE(fs::exists(other));
}

struct GameSetting : lcu::ScriptedLink, testing::Test {
    GameSetting() {
        application.managed().lend(link);
        replace_file(config, "[General]\nEnableReplayApi=0 ; off\n").value();
        bridge::LcuConnection installed = connection;
        // The game's settings are looked up beside the lockfile, so this path leads to the Config
        // folder written above.
        installed.lockfilePath = folder.path() / "game/lockfile";
        bridge::set_current_lcu_connection(bridge, installed);
    }
    std::string reason() {
        const Json now = setting.capabilities(scope);
        return std::string(now["reason"].as_text().value_or(""));
    }
    const fs::path config = folder.path() / "game/Config/game.cfg";
    ReplaySetting setting{context()};
};

TEST_F(GameSetting, IsChangedOnceAndOnlyIfThePlayerAgrees) {
    EXPECT_EQ(reason(), "replay_api_disabled");
    // Only a real true counts as consent; the number 1 does not.
    EXPECT_EQ(setting.enable(scope, parsed(R"({"confirmed":1})")).error().text(),
              "replay_api_enable_confirmation_required");
    const Json yes = parsed(R"({"confirmed":true})");
    const Json enabled = setting.enable(scope, yes).value();
    EXPECT_EQ(enabled["changed"], true);
    EXPECT_EQ(enabled["restartRequired"], true);
    EXPECT_EQ(enabled["capabilities"]["config"]["backupAvailable"], true);
    // The whole line is rewritten, so the remark after the semicolon goes with the old value.
    EXPECT_EQ(read_file(config).value(), "[General]\nEnableReplayApi=1\n");
    // Enabling again succeeds but makes no second backup, so the first one still holds the
    // player's own settings.
    EXPECT_EQ(setting.enable(scope, yes).value()["backupCreated"], false);
    EXPECT_EQ(reason(), "replay_api_not_running");

    // Until now nothing answered, which read as not running. Once the three documents are there
    // the reason turns null, and no restart is needed any more.
    for (const char* document : {"playback", "render", "recording"})
        http.answer(fmt::format("GET https://127.0.0.1:2999/replay/{}", document), parsed(R"({"fogOfWar":false})"));
    const Json open = setting.capabilities(scope);
    EXPECT_TRUE(open["reason"].is_null());
    EXPECT_EQ(open["config"]["restartRequired"], false);
    EXPECT_EQ(open["vision"]["visionMode"], "spectator_omniscient");
    bridge::set_current_lcu_connection(bridge, {});
    EXPECT_EQ(reason(), "lcu_unavailable");
    EXPECT_EQ(setting.enable(scope, yes).error().text(), "lcu_unavailable");
}

}
}
