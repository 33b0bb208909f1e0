/*
 * Plays scripted matches against the real program with recording switched on, and judges the
 * result by what lies on disk. The fixture starts the program and saves the recording setup, after
 * which each test opens a game window, begins a match and waits until the manifest tells of enough
 * filmed seconds. Then it ends the match, closes the window or kills a process, and reads the
 * manifest and the MP4 again. Nearly all of the checks poll, since the program writes these files
 * at its own pace.
 */
#include <gtest/gtest.h>
#include <atomic>
#include "base/core/atomic_file.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "platform/recorder/recorder_program.hpp"
#include "services/lcu/client_http.hpp"
#include "services/recording/session/recording_session.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/recording/made_video.hpp"

namespace tarnivel::test {
namespace {

struct MatchVideos : CoachedMatch {
    MatchVideos() {
        start_program(Json::object());
        // The folder named here is the one that recordings() walks, so the two must change
        // together.
        const Json chosen = Json::object({{"quality", "480p20"},
                                          {"audioEnabled", false},
                                          {"directory", (folder.path() / "Tarnivel").string()},
                                          {"autoCleanup", true},
                                          {"maxStorageGiB", 20}});
        program->invoke("main", "recording_save_setup",
                        Json::object({{"payload", Json::object({{"preferences", chosen}, {"enabled", true}})}}));
    }

    void start_program(const Json& settings) {
        // The new program is started before reset destroys the old object. A test that restarts
        // must therefore see the old process end first, as WhateverIsKilledTheVideoStays does.
        program.reset(new StartedProgram(start(settings)));
        program->wait_for("main_ready");
    }
    void begin(int match) {
        window.emplace(Bounds{100, 50, 960, 540}, display.name());
        begin_match(match);
    }
    void end_match() { client.update(lcu::resource::gameflow_phase, "EndOfGame"); }

    std::vector<fs::path> recordings() const {
        std::vector<fs::path> found;
        std::error_code none;
        // The error code keeps the walk from throwing when the folder isn't there yet or something
        // vanishes while the program writes. It then just ends early, and a polling caller looks
        // again.
        for (fs::recursive_directory_iterator entry(folder.path() / "Tarnivel", none), end; entry != end;
             entry.increment(none))
            if (entry->path().filename() == "manifest.json") found.push_back(entry->path().parent_path());
        return found;
    }
    // The first of a match that was filmed on
    fs::path recording(int match) const {
        const std::string name = fmt::format("game_{}{}", match, recording::session_suffix);
        for (const fs::path& each : recordings())
            if (each.filename() == name) return each;
        // With an empty path manifest() finds no file and gives a null Json, so tests may poll
        // before the first recording has its folder.
        return {};
    }
    using Films = std::vector<std::string>;
    // One status for each recording that has a playback video in its manifest; the others are left
    // out, so the length of the list counts the films.
    Films films() const {
        Films found;
        for (const fs::path& each : recordings())
            if (const Json video = read_json(each / "manifest.json").value_or(Json())["playbackVideo"];
                video.is_object())
                found.emplace_back(video["status"].as_text().value_or(""));
        // Directories are walked in no fixed order; sorted, "ready" comes before "recording", as
        // the tests write it.
        std::ranges::sort(found);
        return found;
    }
    Json manifest(int match) const { return read_json(recording(match) / "manifest.json").value_or(Json()); }
    std::string video_of(int match) const {
        const Json video = manifest(match)["playbackVideo"];
        return fmt::format("{} {}", video["status"].as_text().value_or(""), video["reason"].as_text().value_or(""));
    }
    // In seconds, as far as the recording's documents know
    double recorded(int match) const {
        const Json parts = manifest(match).at_pointer("/playbackVideo/coverage_intervals");
        // The end of the last interval counts, not the sum: intervals ending at 4 and 9 give 9,
        // even with a gap between them. An empty list gives 0, without asking for an entry before
        // the first.
        return parts.size() ? parts[parts.size() - 1]["end_media_time"].as_f64().value_or(0) : 0;
    }
    bool records(int match, double seconds) const {
        return eventually([&] { return recorded(match) >= seconds; });
    }
    std::size_t placed_stretches(int match) const {
        return manifest(match).at_pointer("/researchVisualClock/coverage_intervals").size();
    }
    double length(int match) const {
        const auto video = recorder::validate_playback_mp4(recording(match) / "scenes/full_match_playback.mp4");
        // A file that is missing or doesn't pass as an MP4 has length 0, so the comparisons fail
        // instead of reading an empty optional.
        return video ? video->duration_seconds : 0;
    }

    static std::optional<ProcessHandle> worker() {
        // The worker is told from other processes by its last argument. One that ends between the
        // listing and the opening is passed over.
        for (const ProcessEntry& process : list_processes())
            if (const auto arguments = process_arguments(process.pid);
                !arguments.empty() && arguments.back() == recorder::worker_switch)
                if (auto found = ProcessHandle::open(process.pid)) return *found;
        return {};
    }

    std::unique_ptr<StartedProgram> program;
    // Emptying it closes the game, and filling it again opens a new one. As the last member it is
    // destroyed before the program.
    std::optional<ScriptedGameWindow> window;
};

TEST_F(MatchVideos, AMatchLeavesItsVideo) {
    begin(7001);
    play_on(200);
    ASSERT_TRUE(records(7001, 10)) << video_of(7001);
    ASSERT_TRUE(eventually([&] { return placed_stretches(7001) > 1; })) << "moments are found in it";
    // The game goes first; the client tells of the end when it has the result.
    window.reset();
    std::this_thread::sleep_for(2s);
    end_match();
    ASSERT_TRUE(eventually([&] { return manifest(7001)["lifecycleStatus"] == Json("finished"); }));
    EXPECT_EQ(video_of(7001), "ready ok");
    EXPECT_GE(length(7001), 10);
    EXPECT_GT(manifest(7001)["frameCount"].as_u64().value_or(0), 0u);
    EXPECT_GT(placed_stretches(7001), 0u) << "the last ones may end behind the video";
}

TEST_F(MatchVideos, ARecordedMatchPlaysFromTheSecondThatIsWanted) {
    // The story's callback writes it while the test reads it, hence the atomic.
    std::atomic<double> now = 0;
    begin(7001);
    const auto fill = [&](std::uint8_t blue, std::uint8_t red) {
        const std::uint8_t pixel[] = {blue, 0, red};
        window->show(1, 1, pixel);
    };
    fill(255, 0);
    play_on(200, [&](double time) {
        now = time;
        return story_at(time);
    });
    ASSERT_TRUE(records(7001, 12)) << video_of(7001);
    // The match's second at which the picture changes. If it is 212, the page is asked for 208 and
    // 216, far enough from the change on both sides.
    const double red_since = now;
    fill(0, 255);
    ASSERT_TRUE(records(7001, 24)) << video_of(7001);
    end_match();
    ASSERT_TRUE(eventually([&] { return manifest(7001)["lifecycleStatus"] == Json("finished"); }));

    program->evaluate("main", "location.hash = '/matches/recorded'");
    program->wait_until("main",
                        "document.querySelector('.line') && (document.querySelector('.line').click(), "
                        "location.hash === '#/matches/7001/minutes')");
    // What the page's video shows when a second of the match is asked for; each address has a video of its own.
    const auto shown_at = [&](double second) {
        // The old element is remembered, because until the page has changed, its video would
        // answer with the previous place. A time of 0 counts as not there yet, too.
        program->evaluate("main", fmt::format("window.before = document.querySelector('video'), "
                                              "location.hash = '/matches/7001/minutes?at={}'",
                                              second));
        const Json place = program->wait_until("main", R"((() => {
            const video = document.querySelector('video');
            return video !== window.before && !video?.seeking && (video?.currentTime || null);
        })())");
        // The page only tells the place; the colour is read from the file at that place.
        return colour(recording(7001) / "scenes/full_match_playback.mp4", place.as_f64().value_or(0));
    };
    const auto before = shown_at(red_since - 4), after = shown_at(red_since + 4);
    ASSERT_EQ(before.size(), 3u);
    ASSERT_EQ(after.size(), 3u);
    // The colour comes as red, green, blue, the reverse of the pixel given to the window.
    EXPECT_GT(before[2], 200) << "blue";
    EXPECT_GT(after[0], 200) << "red";
}

TEST_F(MatchVideos, WhateverIsKilledTheVideoStays) {
    begin(7001);
    play_on(200);
    ASSERT_TRUE(records(7001, 6)) << video_of(7001);
    const double until_worker_died = recorded(7001);
    ASSERT_TRUE(worker()->end());
    ASSERT_TRUE(eventually([&] { return video_of(7001) == "ready partial_source_interrupted"; })) << video_of(7001);
    // Up to 4 seconds at the end may be lost with a killed worker.
    EXPECT_GE(length(7001), until_worker_died - 4);
    EXPECT_TRUE(eventually([&] { return films() == Films{"ready", "recording"}; })) << "another one films on";

    end_match();
    ASSERT_TRUE(eventually([&] { return manifest(7001)["lifecycleStatus"] == Json("finished"); }));
    begin(7002);
    ASSERT_TRUE(records(7002, 6)) << video_of(7002);
    const double until_program_died = recorded(7002);
    // The handle is taken while the program still lives, so that the wait below is for this very
    // worker.
    const auto last = worker();
    ASSERT_TRUE(program->process().end());
    program->wait_for_end();
    EXPECT_TRUE(last->wait(Scope().within(patience))) << "it finishes its file and ends";
    end_match();
    // The settings are those on disk, not an empty object as in the constructor, so the restarted
    // program goes on with what the killed one had.
    start_program(read_json(profile.data_folder() / "settings.json").value());
    ASSERT_TRUE(eventually([&] { return manifest(7002)["lifecycleStatus"] == Json("finished"); }));
    EXPECT_EQ(video_of(7002), "ready partial_source_interrupted");
    // No allowance here: this worker wasn't killed itself and could finish its file.
    EXPECT_GE(length(7002), until_program_died);
}

TEST_F(MatchVideos, AGameThatCrashedIsFilmedOn) {
    begin(7001);
    play_on(200);
    ASSERT_TRUE(records(7001, 6)) << video_of(7001);
    // The client isn't told of an end, so the match goes on, and the next window gets a second
    // recording of the same match.
    window.reset();
    ASSERT_TRUE(eventually([&] { return films() == Films{"ready"}; }));
    window.emplace(Bounds{100, 50, 960, 540}, display.name());
    ASSERT_TRUE(eventually([&] { return films() == Films{"ready", "recording"}; }));
    end_match();
    EXPECT_TRUE(eventually([&] { return films() == Films{"ready", "ready"}; }));
}

}
}
