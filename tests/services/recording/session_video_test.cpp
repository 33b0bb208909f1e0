#include "services/recording/session/session_video.hpp"
#include <gmock/gmock.h>
#include <future>
#include "services/bridge/game_window.hpp"
#include "services/recording/running_recorder.hpp"
#include "services/recording/setup/recording_setup.hpp"
#include "services/recording/storage/storage_report.hpp"
#include "support/patience.hpp"
#include "support/recording/scripted_video.hpp"
#include "support/small_disk.hpp"

namespace tarnivel::recording {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using Text = std::string;

constexpr std::uint64_t plenty = 100ull << 30;

// The video of match 7001 by itself, with a recorder, a window and a disk as the test says
struct SessionVideoTest : RunningRecorder {
    SessionVideoTest() {
        recorder().video_recorder = &videos;
        recorder().free_space.available_bytes = [this](const fs::path&) { return free_bytes.copy(); };
        session.id = "game_7001_razu_razerudu";
        session.folder = folder.path() / session.id;
        fs::create_directories(session.file(session_files::scenes));
        session.identity = current_recording_identity(bridge);
        session.mode = CollectionMode::video_and_telemetry;
        session.started_at_ms = recorder().now_ms();
        session.video = planned_playback_video(session.folder, "720p30");
        snapshot.document = test::story_at(200);
        show(WindowInfo{.handle = "0x1a", .kind = "game"});
        recorder().free_space.measure(session.folder);
    }
    void show(std::optional<WindowInfo> window) {
        bridge.area<bridge::TrackedWindow>().lock()->latest = std::move(window);
    }
    void leave_free(std::optional<std::uint64_t> bytes) {
        *free_bytes.lock() = bytes;
        recorder().free_space.measure(session.folder);
    }
    ~SessionVideoTest() override { recorder().video.stop(session.id); }

    Text follow() {
        EXPECT_TRUE(recorder().video.resume()) << "as each second does";
        control_session_video(recorder(), Scope(clock), session, snapshot);
        return session.video.status + " " + session.video.reason;
    }
    Text follow_after(Duration time) {
        clock.advance(time);
        return follow();
    }
    std::vector<std::string> calls() { return videos.script.lock()->calls; }

    test::ScriptedVideoRecorder videos;
    Guarded<std::optional<std::uint64_t>> free_bytes{plenty};
    RecordingSession session;
    live_client::LiveClientSnapshot snapshot;
};

TEST_F(SessionVideoTest, WaitsUntilTheGameCanBeRecorded) {
    const struct {
        std::function<void()> change;
        const char* expected;
    } cases[] = {
        {[&] { snapshot.document.member("gameData").erase("mapNumber"); }, "waiting_for_window waiting_for_map_id"},
        {[&] {
             snapshot.document = test::story_at(200);
             snapshot.document.member("gameData").erase("gameTime");
         },
         "waiting_for_window waiting_for_game_time"},
        {[&] {
             snapshot.document = test::story_at(200);
             leave_free({});
         },
         "waiting_for_window disk_space_probe_degraded"},
        {[&] {
             leave_free(plenty);
             show({});
         },
         "waiting_for_window target_window_unavailable"},
        {[&] { show(WindowInfo{.kind = "game", .is_minimized = true}); }, "waiting_for_window target_window_minimized"},
        {[&] { show(WindowInfo{.kind = "client"}); }, "waiting_for_window target_not_game_window:client"},
        {[&] { show(WindowInfo{.process_name = " league of legends.EXE ", .kind = "unknown"}); }, "recording ok"},
    };
    for (const auto& c : cases) {
        c.change();
        EXPECT_EQ(follow(), c.expected);
    }
    EXPECT_THAT(calls(), ElementsAre("start"));
}

TEST_F(SessionVideoTest, StartsAreTriedAgainForAWhile) {
    const Text minimized = "Target_Window_Minimized: later",
               waiting = "waiting_for_window retrying_video_start:" + minimized;
    videos.script.lock()->failures.assign(5, minimized);
    for (const Duration delay : {2s, 4s, 8s, 15s}) {
        EXPECT_EQ(follow(), waiting);
        EXPECT_EQ(follow_after(delay - 1ms), waiting) << "too early";
        clock.advance(1ms);
    }
    EXPECT_EQ(calls().size(), 4u);
    EXPECT_EQ(follow(), "failed " + minimized);
    EXPECT_EQ(follow_after(1min), "failed " + minimized);
    EXPECT_EQ(calls().size(), 5u) << "what has failed is never started again";
}

TEST_F(SessionVideoTest, SomeFailuresAreFinal) {
    const struct {
        const char* reason;
        Duration after;
    } cases[] = {{"hardware_encoder_busy_or_unavailable", 0s},
                 {"target_window_minimized unsupported_platform", 0s},
                 {"video_encoder_invalid_output_size", 0s},
                 {"target_window_invalid", 180'001ms}};
    for (const auto& c : cases) {
        session.video = planned_playback_video(session.folder, "720p30");
        session.started_at_ms = recorder().now_ms();
        session.video_attempts = 0;
        videos.script.lock()->failures = {c.reason};
        EXPECT_EQ(follow_after(c.after), Text("failed ") + c.reason);
    }
}

TEST_F(SessionVideoTest, AVideoThatNeverShowedAnythingIsTriedAgain) {
    videos.script.lock()->first_status = "starting";
    EXPECT_THAT(follow(), HasSubstr("starting"));
    {
        const auto script = videos.script.lock();
        script->has_ended = true;
        script->state.status = "failed";
        script->state.reason = "capture_first_frame_timeout";
        script->state.frame_count = 0;
    }
    EXPECT_EQ(follow(), "waiting_for_window retrying_video_start:capture_first_frame_timeout");
    videos.script.lock()->has_ended = false;
    EXPECT_THAT(follow_after(2s), HasSubstr("starting"));
    EXPECT_THAT(calls(), ElementsAre("start", "stop", "start"));
}

TEST_F(SessionVideoTest, TheDiskNeverRunsFullOfVideo) {
    leave_free(video_start_free_bytes - 1);
    EXPECT_EQ(follow(), "unavailable insufficient_disk_space:5368709119:required:5368709120");
    const auto notices = settings.read_setting_value("recordingDefaultOn");
    EXPECT_GT(notices->size(), 0u) << "the player is told";

    session.video = planned_playback_video(session.folder, "720p30");
    leave_free(video_start_free_bytes);
    EXPECT_EQ(follow(), "recording ok");
    leave_free(video_stop_free_bytes);
    EXPECT_EQ(follow(), "recording ok");
    leave_free(video_stop_free_bytes - 1);
    EXPECT_EQ(follow(), "ready stopped_low_disk_space");
    leave_free(plenty);
    EXPECT_EQ(follow(), "ready stopped_low_disk_space");
    EXPECT_THAT(calls(), ElementsAre("start", "stop"));
}

TEST_F(SessionVideoTest, OtherMapsHaveNoVideo) {
    EXPECT_EQ(follow(), "recording ok");
    snapshot.document.member("gameData").set("mapNumber", 12);
    EXPECT_EQ(follow(), "unavailable unsupported_map_12");
    snapshot.document.member("gameData").set("mapNumber", 11);
    EXPECT_EQ(follow(), "unavailable unsupported_map_12");
    EXPECT_THAT(calls(), ElementsAre("start", "abort"));
}

TEST_F(SessionVideoTest, WhoComesDuringAStartIsNotRecorded) {
    struct Disturbed : test::ScriptedVideoRecorder {
        Result<std::unique_ptr<RunningVideo>> start(const Scope& scope, const VideoRequest& request) override {
            settings::set_current_account_puuid("somebody else");
            settings::set_current_account_puuid("me");
            return ScriptedVideoRecorder::start(scope, request);
        }
    } disturbed;
    recorder().video_recorder = &disturbed;
    EXPECT_EQ(follow(), "waiting_for_window waiting_for_game_window");
    EXPECT_THAT(disturbed.script.lock()->calls, ElementsAre("start", "abort"));
}

// The League client's messages come through the same lock.
TEST_F(SessionVideoTest, TheNextMatchDoesNotWaitForTheVideoOfTheLast) {
    ASSERT_EQ(follow(), "recording ok");
    videos.script.lock()->stopping = 10s;
    auto stopped = std::async(std::launch::async, [&] { return recorder().video.stop(session.id); });
    ASSERT_TRUE(test::eventually([&] { return calls().back() == "stop"; }));
    const TimePoint start = system_clock().now();
    begin_match(7002);
    EXPECT_LT(system_clock().now() - start, 50ms);
    EXPECT_EQ(current_recording_identity(bridge).game_id, 7002);
    EXPECT_THAT(calls(), ElementsAre("start", "stop")) << "what ends needs no pause";
    while (stopped.wait_for(1ms) != std::future_status::ready) clock.advance(10s);
    EXPECT_EQ(stopped.get()->status, "ready");
}

TEST_F(SessionVideoTest, ANewVideoIsPausedWhileSomebodyElseIsThere) {
    ASSERT_EQ(follow(), "recording ok");
    settings::set_current_account_puuid("somebody else");
    recorder().video.install("another", videos.start(Scope(clock), {.file = session.video.path}).value());
    EXPECT_TRUE(recorder().video.resume());
    EXPECT_TRUE(recorder().video.resume());
    EXPECT_THAT(calls(), ElementsAre("start", "pause", "start", "pause", "stop", "resume"));
    recorder().video.stop("another");
}

TEST_F(SessionVideoTest, ScenesGetTheRecordersPictures) {
    ASSERT_EQ(follow(), "recording ok");
    const auto capture_after = [&](Duration time) {
        clock.advance(time);
        capture_scene_frame(recorder(), session, snapshot.document, recorder().now_ms());
        return session.scenes.status + " " + session.scenes.reason;
    };
    const auto answer = [&](const char* name, Duration old = 0s) {
        const fs::path file = folder.write(name, "png");
        const auto age = static_cast<std::uint64_t>(old / 1ms);
        videos.script.lock()->scene = SceneSnapshot{file, 640, 480, 7, recorder().now_ms() - age};
        return file;
    };
    fs::create_directories(session.file(session_files::scene_frames));
    EXPECT_EQ(capture_after(0s), "waiting waiting_for_video_frame");
    const fs::path stale = answer("stale.png", 6s);
    EXPECT_EQ(capture_after(0s), "waiting waiting_for_video_frame");
    EXPECT_FALSE(fs::exists(stale));
    answer("first.png");
    EXPECT_EQ(capture_after(2s), "recording ok");
    ASSERT_EQ(session.scenes.ring.size(), 1u);
    const FrameRingEntry first = session.scenes.ring[0];
    EXPECT_EQ(first.id, fmt::format("frame_000001_{}", recorder().now_ms()));
    EXPECT_EQ(first.captured_monotonic_ms, 7u);
    EXPECT_TRUE(fs::exists(first.file));

    const fs::path early = answer("early.png");
    capture_after(2999ms);
    EXPECT_EQ(session.scenes.frame_count, 1u);
    EXPECT_FALSE(fs::exists(early));
    clock.advance(37'002ms);
    answer("late.png");
    capture_after(0s);
    EXPECT_EQ(session.scenes.frame_count, 2u);
    EXPECT_EQ(session.scenes.ring.size(), 1u) << "only the last 40 seconds are kept";
    EXPECT_FALSE(fs::exists(first.file));

    session.video.status = "ready";
    EXPECT_THAT(capture_after(3s), HasSubstr("degraded native_frame_capture_failed:")) << "there is no such window";
    snapshot.document.member("gameData").set("mapNumber", 12);
    EXPECT_EQ(capture_after(3s), "skipped unsupported_map_12");
    EXPECT_FALSE(session.scenes.enabled);
}

// The whole recorder, second by second
struct RecordedMatchTest : SessionVideoTest {
    RecordedMatchTest() {
        RecordingSetupRequest chosen;
        chosen.quality = "720p30";
        chosen.directory = folder.path() / "Tarnivel";
        chosen.max_storage_gib = 20;
        save_recording_setup(settings, chosen).value();
    }
    ~RecordedMatchTest() override {
        if (const auto active = recorder().session()) recorder().video.stop(active->id);
        set_current_recording_preferences({});
    }
    bool begins_to_record() {
        for (int i = 0; i < 10 && calls().empty(); ++i) play_on(1);
        return !calls().empty();
    }
    // Its window closes, and some passes see that before the client tells of the end.
    void close_window() {
        const auto script = videos.script.lock();
        script->has_ended = true;
        script->state.reason = "partial_source_interrupted";
        script->state.ended_with_window = true;
    }
    Text told() const { return settings.document()["recordingDefaultOn"]["diskNotice"].to_text(); }
    Text video_at_end() {
        const fs::path recording = recorder().session().value().folder;
        end_match();
        EXPECT_TRUE(tick());
        const Json video = manifest(recording)["playbackVideo"];
        return fmt::format("{} {}", text_of(video["status"]), text_of(video["reason"]));
    }
};

TEST_F(RecordedMatchTest, AWindowThatClosesWithTheMatchCutsNothingOff) {
    ASSERT_TRUE(begins_to_record());
    // A client that was started anew says so too, while the game goes on.
    bridge::set_gameflow_phase(bridge, "Reconnect", "ws");
    play_on(1);
    bridge::set_gameflow_phase(bridge, "InProgress", "ws");
    close_window();
    play_on(4);
    EXPECT_EQ(recorder().session()->video.reason, "partial_source_interrupted");
    EXPECT_EQ(video_at_end(), "ready ok");
}

TEST_F(RecordedMatchTest, AWindowThatClosesBeforeDoes) {
    ASSERT_TRUE(begins_to_record());
    close_window();
    bridge::set_gameflow_phase(bridge, "Reconnect", "ws");
    play_on(4);
    bridge::set_gameflow_phase(bridge, "InProgress", "ws");
    play_on(4);
    EXPECT_EQ(video_at_end(), "ready partial_source_interrupted");
}

TEST_F(RecordedMatchTest, AGameThatWasStartedAnewIsFilmedOn) {
    ASSERT_TRUE(begins_to_record());
    const fs::path first = recorder().session()->folder;
    close_window();
    play_on(4);
    EXPECT_EQ(recorder().session()->folder, first) << "nothing is there to film";
    videos.script.lock()->has_ended = false;
    show(WindowInfo{.handle = "0x1a", .process_id = 7, .kind = "game"});
    play_on(8);
    ASSERT_TRUE(recorder().session());
    const fs::path second = recorder().session()->folder;
    EXPECT_NE(second, first);
    EXPECT_EQ(recorder().session()->video.status, "recording");
    EXPECT_THAT(calls(), testing::Contains("start").Times(2));
    EXPECT_EQ(manifest(first)["lifecycleStatus"], Json("finished"));
    EXPECT_EQ(manifest(first)["playbackVideo"]["status"], Json("ready"));
    EXPECT_EQ(manifest(first)["truncated"], Json(true));
    EXPECT_EQ(video_at_end(), "ready ok");
}

// The recorder died, not the game.
TEST_F(RecordedMatchTest, ARecorderThatDiedIsReplacedUnlessEachDiesAtOnce) {
    const struct {
        const char* name;
        int seconds;  // until each of them dies
        const char* status;
        const char* reason;
        long most_films;
    } cases[] = {
        {"soon", 30, "ready", "partial_source_interrupted", 4},
        {"before anything of it plays", 1, "failed", "playback_video_validation_failed:missing_media_data", 4},
        {"after a while", 90, "ready", "partial_source_interrupted", 7},
    };
    std::int64_t match = 7001;
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        begin_match(++match);
        videos.script.lock()->calls.clear();
        const auto films = [&] { return std::ranges::count(calls(), "start"); };
        for (long film = 1; film <= 6; ++film) {
            for (int i = 0; i < 20 && films() < film; ++i) play_on(1);
            ASSERT_EQ(films(), std::min(film, c.most_films));
            if (film > c.most_films) break;
            play_on(c.seconds);
            {
                const auto script = videos.script.lock();
                script->has_ended = true;
                script->state.status = c.status;
                script->state.reason = c.reason;
                script->state.finished_at_ms = recorder().now_ms();
            }
            play_on(4);
            videos.script.lock()->has_ended = false;
        }
        end_match();
        EXPECT_TRUE(tick());
    }
}

TEST_F(RecordedMatchTest, TellsOfARecorderThatFailedWhereNothingWasFilmed) {
    std::int64_t match = 7001;
    const auto fail = [&](std::size_t times, const char* reason) {
        videos.script.lock()->failures.assign(times, reason);
    };
    const auto fail_for_good = [&] { fail(1, "hardware_encoder_unavailable"); };
    const auto fail_after_a_crash = [&] {
        close_window();
        play_on(4);
        videos.script.lock()->has_ended = false;
        show(WindowInfo{.handle = "0x1a", .process_id = 7, .kind = "game"});
        fail_for_good();
    };
    const auto fail_after_a_restart = [&] {
        const fs::path earlier = fmt::format("Tarnivel/data/raw/game_{}_razu_razerudu", match);
        folder.write(earlier / "scenes/full_match_playback.partial.mp4", "a film");
        folder.write(earlier / "manifest.json", R"({"lifecycleStatus": "recording"})");
        fail_for_good();
    };
    const auto leave_before_the_first_picture = [&] {
        const auto script = videos.script.lock();
        script->has_ended = true;
        script->state.status = "failed";
        script->state.reason = video_end::window_closed;
        script->state.frame_count = 0;
    };
    const auto switch_off = [&] {
        settings::update_auto_trigger_config(settings, parsed(R"({"recordingEnabled": false})")).value();
    };
    const struct {
        const char* name;
        bool is_told;
        int seconds;
        std::function<void()> before, meanwhile;
    } cases[] = {
        {"all went well", false, 10, {}, {}},
        {"it can't start", true, 10, fail_for_good, {}},
        {"five tries", true, 60, [&] { fail(5, "capture_first_frame_timeout"); }, {}},
        {"the match ends before the next try", true, 1, [&] { fail(5, "capture_first_frame_timeout"); }, {}},
        {"the second try", false, 10, [&] { fail(1, "capture_first_frame_timeout"); }, {}},
        {"the part before a crash was filmed", false, 10, {}, fail_after_a_crash},
        {"an earlier run filmed a part", false, 10, fail_after_a_restart, {}},
        {"left before the first picture", false, 3, [&] { videos.script.lock()->first_status = "starting"; },
         leave_before_the_first_picture},
        {"left as the recorder starts", false, 3, [&] { fail(1, "target_window_invalid"); }, [&] { show({}); }},
        {"its window is never one to film", true, 60, [&] { fail(5, "target_window_invalid"); }, {}},
        {"no window is ever found", true, 200, [&] { show({}); }, {}},
        {"the window comes too late", false, 60, [&] { show({}); }, {}},
        {"switched off since", false, 0, fail_for_good, switch_off},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        begin_match(++match);
        *videos.script.lock() = {};
        show(WindowInfo{.handle = "0x1a", .kind = "game"});
        if (c.before) c.before();
        static_cast<void>(begins_to_record());
        if (c.meanwhile) c.meanwhile();
        play_on(c.seconds);
        EXPECT_EQ(told(), "null") << "there may still be a video";
        end_match();
        EXPECT_TRUE(tick());
        EXPECT_EQ(told(), c.is_told ? R"("recorderFailed")" : "null");
        settings::acknowledge_recording_notice(settings, settings::RecordingNotice::recorder_failed, false).value();
        EXPECT_TRUE(tick());
        EXPECT_EQ(told(), "null");
    }
}

TEST_F(RecordedMatchTest, TellsOfAFullDiskUntilTheMatchIsFilmed) {
    const test::SmallDisk for_videos(folder.path() / "Tarnivel"), for_data(usual_recording_root().value());
    if (!for_videos.is_there() || !for_data.is_there()) GTEST_SKIP() << "this system allows tests no disk of their own";
    for_videos.fill();
    for_data.fill();
    EXPECT_FALSE(tick());
    EXPECT_EQ(told(), R"("lowDisk")");
    settings::acknowledge_recording_notice(settings, settings::RecordingNotice::low_disk, false).value();
    EXPECT_FALSE(tick());
    EXPECT_EQ(told(), "null") << "once for each match";

    begin_match(7002);
    EXPECT_FALSE(tick());
    EXPECT_EQ(told(), R"("lowDisk")");
    for_videos.make_room();
    for_data.make_room();
    EXPECT_TRUE(begins_to_record());
    EXPECT_EQ(told(), "null") << "there is a video after all";
    end_match();
    EXPECT_TRUE(tick());

    for_videos.fill();
    begin_match(7003);
    play_on(5);
    EXPECT_EQ(told(), R"("lowDisk")");
    const fs::path kept = recorder().session().value().folder;
    EXPECT_EQ(kept.parent_path(), usual_recording_root().value());
    EXPECT_THAT(samples(kept), testing::SizeIs(testing::Ge(2)));

    settings::acknowledge_recording_notice(settings, settings::RecordingNotice::low_disk, false).value();
    settings::update_auto_trigger_config(settings, parsed(R"({"recordingEnabled": false})")).value();
    for_data.fill();
    begin_match(7004);
    static_cast<void>(tick());
    EXPECT_EQ(told(), "null") << "he wants no videos";
}

TEST_F(RecordedMatchTest, AVideoIsNotForgottenWhenItsSampleCannotBeWritten) {
    ASSERT_TRUE(begins_to_record());
    const fs::path samples_file = recorder().session()->file(session_files::samples);
    fs::remove(samples_file);
    fs::create_directories(samples_file);
    *free_bytes.lock() = 0;
    recorder().free_space.measure(recorder().session()->folder);
    for (int i = 0; i < 8; ++i) static_cast<void>(tick());
    EXPECT_EQ(recorder().session()->video.reason, "stopped_low_disk_space");
    EXPECT_THAT(calls(), testing::Contains("stop").Times(1));
    EXPECT_EQ(video_at_end(), "ready stopped_low_disk_space");
}

struct FreeSpaceTest : testing::Test {
    ManualClock clock;
    TaskPool tasks{clock};
    FreeSpaceProbe probe{tasks};
    Guarded<int> measured;
    Signal slow_disk;
    FreeSpaceTest() {
        probe.available_bytes = [this](const fs::path& path) -> std::optional<std::uint64_t> {
            static_cast<void>(slow_disk.wait(Scope().within(test::patience)));
            return path == "full" ? std::nullopt : std::optional<std::uint64_t>(++*measured.lock());
        };
    }
    void finish_measuring() {
        slow_disk.raise();
        while (!tasks.running().empty()) std::this_thread::yield();
    }
};

TEST_F(FreeSpaceTest, GivesWhatItKnowsAndMeasuresBeside) {
    const auto space = [](std::uint64_t bytes) { return FreeSpace{FreeSpace::Probe::measured, bytes}; };
    EXPECT_EQ(probe.read("a"), FreeSpace());
    EXPECT_EQ(probe.read("a"), FreeSpace()) << "one measurement at a time";
    finish_measuring();
    clock.advance(4999ms);
    EXPECT_EQ(probe.read("a"), space(1));
    EXPECT_TRUE(tasks.running().empty());
    clock.advance(1ms);
    EXPECT_EQ(probe.read("a"), space(1)) << "the old figure, at once";
    finish_measuring();
    EXPECT_EQ(probe.read("a"), space(2));
    EXPECT_EQ(probe.read("full"), FreeSpace());
    finish_measuring();
    EXPECT_EQ(probe.read("full").probe, FreeSpace::Probe::failed);
}

}
}
