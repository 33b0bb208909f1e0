/*
 * Runs the montage commands as the interface would call them, against a made recording with one
 * scene, and checks the answers and the files that appear. Videos go to a folder shared by the
 * whole process, while the temporary files lie in a folder of each test. Making a montage blocks
 * its caller, so tests that interfere start it on another thread and wait for its temporary files
 * first. A test that leaves a finished video has to remove the shared folder, or the next one
 * would find it.
 */
#include "commands/postgame/montage_commands.hpp"
#include <algorithm>
#include <future>
#include <set>
#include "base/core/hashing.hpp"
#include "commands/postgame/reviewing_player.hpp"
#include "support/parsed.hpp"
#include "support/patience.hpp"
#include "support/recording/made_video.hpp"

namespace tarnivel::commands {
namespace {

// The toolkit reads once in each process where videos lie.
fs::path videos() {
    static const test::TemporaryFolder folder;
    // Names the folder without creating it, so that a test can see what happens before the first
    // montage. The file user-dirs.dirs must be written before anything asks the toolkit for the
    // videos folder, as a later change would go unnoticed.
    static const fs::path videos = [] {
        const fs::path place = folder.path() / "Videos";
        folder.write("user-dirs.dirs", fmt::format("XDG_VIDEOS_DIR=\"{}\"\n", place.string()));
        return place;
    }();
    static const test::Variable config("XDG_CONFIG_HOME", folder.path().string());
    return videos;
}

struct Montages : test::ReviewingPlayer {
    Montages() {
        add_montage_commands(registry, context);
        connect("p-1");
        recording.emplace(record());
        test::make_recorded_video(recording->folder / "scenes" / recording::playback_file_name, 40);
        recording->add_scene("dragon", 620);
        recording->finish_with_video(600);
    }
    std::string ask(std::string_view command, std::string_view changes = "{}", std::string_view options = "{}") {
        // Each call starts from valid arguments, and the changes are laid over them. The options
        // are merged on their own, so a test can alter one and keep the rest; a null takes a field
        // out.
        Json arguments = changed(parsed(R"({"gameId": 7001, "jobId": "job-1"})"), changes);
        arguments.set("options", changed(parsed(R"({"sceneIds": ["scene_1"], "fullFight": false, "portrait": false,
            "blurChat": true, "crossfade": true, "mute": false})"),
                                         options));
        return call(fmt::format("postgame_{}", command), arguments.to_text());
    }
    std::string begin_with(std::string_view changes, std::string_view options = "{}") {
        return ask("export_highlight_montage", changes, options);
    }
    std::set<std::string> made() const {
        std::set<std::string> found;
        // With an error code a missing folder gives an empty set instead of an exception, as
        // before the first montage.
        std::error_code none;
        for (fs::recursive_directory_iterator entry(videos(), none), end; entry != end; entry.increment(none))
            if (entry->is_regular_file()) found.insert(entry->path().lexically_relative(videos()).string());
        return found;
    }

    bool is_being_made() const {
        // The test's own folder is set as TMPDIR, so an entry with this prefix means that the work
        // has begun.
        return std::ranges::any_of(fs::directory_iterator(folder.path()), [](const fs::directory_entry& entry) {
            return entry.path().filename().string().starts_with("tarnivel-");
        });
    }
    // A long one
    std::future<std::string> start(const char* id) {
        // The window from 601 to 639 covers almost the whole recorded video, which keeps the job
        // busy long enough to be cancelled. Returning only once its temporary files exist makes
        // sure that callers meet a running job.
        auto answer = std::async(std::launch::async, [this, id] {
            return begin_with(fmt::format(R"({{"jobId": "{}"}})", id),
                              R"({"clipWindows": [{"sceneId": "scene_1", "startSec": 601, "endSec": 639}]})");
        });
        EXPECT_TRUE(test::eventually([&] { return is_being_made(); }));
        return answer;
    }

    const fs::path place = videos();  // outlives this test, so it lies elsewhere
    // Set before the constructor's body adds the commands, since members are initialised first.
    const test::Variable temporary{"TMPDIR", folder.path().string()};
    std::optional<test::WrittenRecording> recording;
};

TEST_F(Montages, LieAmongThePlayersVideos) {
    EXPECT_EQ(parsed(ask("highlight_montage_capabilities"))["options"],
              parsed(R"({"blur": [0.02, 0.56, 0.27, 0.26], "compact": [3, 2], "fullFight": [6, 3],
                         "crossfadeSec": 0.25, "maxClipSec": 60.0,
                         "padPresets": {"compact": [5, 3], "standard": [10, 5], "wide": [15, 8]}})"));
    EXPECT_EQ(ask("highlight_montage_capabilities", R"({"gameId": 7002})"),
              R"({"available":false,"reason":"montage_recording_unavailable"})");
    EXPECT_EQ(ask("open_highlight_montage_folder"), "montage_output_unavailable") << "there is none yet";

    const Json answer = parsed(begin_with("{}"));
    EXPECT_EQ(answer["filename"], Json("Tarnivel-7001-job-1.mp4"));
    EXPECT_EQ(answer["media"]["streams"][0]["width"], Json(1280));
    // The folder is named by a hash of the account and the current user together, so players who
    // share a computer do not mix their videos.
    const std::string own = sha1_hex(fmt::format("riot:p-1\n{}", settings::current_user_scope_key()));
    EXPECT_EQ(made(), std::set{"Tarnivel/" + own + "/Tarnivel-7001-job-1.mp4"});
    fs::remove_all(place);

    // A job id becomes part of the file name, and neither an underscore nor an empty one is
    // accepted. The scenes must be at least one, without repeats, and known to the recording.
    for (const char* wrong : {R"({"jobId": "a_b"})", R"({"jobId": ""})"})
        EXPECT_EQ(begin_with(wrong), "montage_invalid_clips") << wrong;
    for (const char* wrong :
         {R"({"sceneIds": []})", R"({"sceneIds": ["scene_1", "scene_1"]})", R"({"sceneIds": ["other"]})"})
        EXPECT_EQ(begin_with("{}", wrong), "montage_invalid_clips") << wrong;
    // The null removes the field, and a missing option is refused rather than filled with a
    // default.
    EXPECT_EQ(begin_with("{}", R"({"mute": null})"),
              "invalid args `options` for command `postgame_export_highlight_montage`: missing field `mute`");
    sign_in("");
    EXPECT_EQ(begin_with("{}"), "auth_required");
}

TEST_F(Montages, AreMadeOneAtATimeAndEndWithTheirPlayer) {
    const auto cancel = [&](std::string_view changes) { return ask("cancel_highlight_montage", changes); };
    auto first = start("first");
    // A second montage is turned away, not queued. Cancelling needs both the job and the match to
    // be the right ones, so neither of the next two calls touches the running job.
    EXPECT_EQ(begin_with(R"({"jobId": "second"})"), "montage_busy");
    EXPECT_EQ(cancel(R"({"jobId": "second"})"), "false");
    EXPECT_EQ(cancel(R"({"jobId": "first", "gameId": 7002})"), "false");
    connect("");  // a client that has just been started
    // Works although the client names no player at the moment, so a restarted client does not
    // leave the job out of reach.
    EXPECT_EQ(cancel(R"({"jobId": "first"})"), "true");
    EXPECT_EQ(first.get(), "montage_cancelled");
    EXPECT_EQ(cancel(R"({"jobId": "first"})"), "false");

    connect("p-1");
    auto third = start("third");
    // Signing in as somebody else ends the job by itself, without a cancel.
    sign_in("mia");
    EXPECT_EQ(third.get(), "montage_cancelled");
    // Neither of the two cancelled jobs may leave a partial video among the player's files.
    EXPECT_EQ(made(), std::set<std::string>());
}

TEST_F(Montages, GoOnWhenAMatchBegins) {
    // Kept in a variable because the future of std::async waits in its destructor; dropped at
    // once, it would hold the test here until the montage was done.
    const auto answer = start("first");
    bridge::set_gameflow_phase(state, "ChampSelect", "ws");
    // Not by its answer: on a busy machine nobody waits for that long enough.
    EXPECT_TRUE(test::eventually([&] { return tasks.running().empty(); }));
    // Entering champion select did not stop the job, so its one video is there.
    EXPECT_EQ(made().size(), 1u);
    fs::remove_all(place);
}

}
}
