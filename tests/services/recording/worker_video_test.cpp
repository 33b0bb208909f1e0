/*
 * Plays the part of the recording worker and checks what a WorkerVideo makes of it. Events said by
 * the scripted worker build up the playback state, and stop, pause and abort then decide what
 * becomes of the partial file: published under its final name, left where it is, or removed. Time
 * comes from a clock moved by hand, so game times and waits are exact. Most tests put a copy of
 * one real made video in place of the worker's output, because publishing looks into the file
 * itself.
 */
#include "services/recording/video/worker_video.hpp"
#include <gmock/gmock.h>
#include <fstream>
#include "base/core/hashing.hpp"
#include "services/recording/video/video_clock.hpp"
#include "services/recording/video/video_publication.hpp"
#include "support/recording/made_video.hpp"
#include "support/recording/scripted_worker.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

using recorder::Fatal;
using recorder::FirstFrame;
using recorder::HostCommand;
using recorder::Interruption;
using recorder::Pause;
using recorder::Paused;
using recorder::Progress;
using recorder::Recovered;
using recorder::Resume;
using recorder::Resumed;
using recorder::SnapshotReady;
using recorder::SnapshotSkipped;
using recorder::Stop;
using recorder::Stopped;
using recorder::validate_playback_mp4;
using recorder::WorkerEvent;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;
using Text = std::string;

// Also the upper bound for the coverage of a published video, whatever the worker reported.
constexpr int made_seconds = 6;

struct WorkerVideoTest : testing::Test {
    // The video is made once for the whole suite. Tests work on copies, since some of them cut the
    // file off.
    static void SetUpTestSuite() { test::make_recorded_video(made().path() / "whole.mp4", made_seconds); }
    static test::TemporaryFolder& made() {
        // A function-local static, so the folder exists from its first use in SetUpTestSuite and
        // is shared by the tests after it.
        static test::TemporaryFolder folder;
        return folder;
    }

    WorkerVideoTest() { begin(); }
    // Starts over with a new worker and account, so that a table of cases can run within one test.
    // The files in the folder stay and have to be removed by the caller.
    void begin() {
        VideoAccount account;
        account.state.path = file;
        account.state.status = "starting";
        account.state.started_at_ms = clock.unix_ms_u64();
        // Game time at the start of the recording. Later expectations count from it: a first
        // picture 2.5 s on lies at 14.5.
        account.state.start_game_time = account.state.end_game_time = 12;
        // The old video goes before the worker whose host it was given. The order of the members
        // does the same at the end of a test, as video is declared after worker.
        video.reset();
        worker = std::make_unique<test::ScriptedWorker>();
        video.emplace(clock, std::move(account), worker->host());
    }

    void write_partial() const { fs::copy_file(made().path() / "whole.mp4", partial); }
    // Pictures up to that second of the video, ten a second
    void record(double until) {
        // Half-second steps stay below the distance that counts as a gap, so a recording made this
        // way is one unbroken stretch. The 0.01 lets the last step in if the sum falls just beside
        // it.
        for (double at = 0; at <= until + 0.01; at += 0.5) progress(at);
    }
    void progress(double media_time) {
        // The picture at 0 counts as the first, so 0.5 s gives 6 frames and 5 s gives 51. The
        // worker's own clock runs along with the media time, in units of 100 ns.
        worker->say(Progress{.frame_count = static_cast<std::uint64_t>(media_time * 10) + 1,
                             .last_media_sec = media_time,
                             .last_qpc_100ns = static_cast<std::int64_t>(media_time * 10'000'000),
                             .source_width = 640,
                             .source_height = 480});
    }
    static Stopped stopped(std::string reason, bool source_closed = false) {
        return {.reason = std::move(reason), .source_closed_unexpectedly = source_closed};
    }
    // Makes the worker answer a Stop with this event and other commands with nothing. The event is
    // captured by value because the answer is used after this function has returned.
    void end_when_stopped(WorkerEvent last) {
        worker->answer = [last](const HostCommand& command) {
            return std::holds_alternative<Stop>(command) ? test::ScriptedWorker::Answers{last}
                                                         : test::ScriptedWorker::Answers{};
        };
    }

    test::TemporaryFolder folder;
    const fs::path file = folder.path() / playback_file_name, partial = folder.path() / partial_playback_file_name;
    ManualClock clock;
    std::unique_ptr<test::ScriptedWorker> worker;
    std::optional<WorkerVideo> video;
};

TEST_F(WorkerVideoTest, KnowsWhichPartsOfTheMatchItShows) {
    worker->say(FirstFrame{clock.unix_ms_u64() + 2500, 0, 640, 480});
    // A second first picture changes nothing: the start stays at 12 + 2.5 = 14.5 and doesn't move
    // to 21.
    worker->say(FirstFrame{clock.unix_ms_u64() + 9000, 0, 640, 480});
    // From 0.5 to 1.4 is still one stretch, but the 1.6 s up to 3.0 are a gap. The second stretch
    // therefore begins at game time 14.5 + 3.0 = 17.5.
    for (const double at : {0.5, 1.4, 3.0, 3.5}) progress(at);
    worker->say(Interruption{.observed_at_unix_ms = 1, .width = 0, .height = 0});
    // Two events before one recovery are expected to give two invalid frames but a single
    // interruption.
    worker->say(Interruption{.observed_at_unix_ms = 2, .width = 0, .height = 0});
    worker->say(Recovered{3, 640, 480});
    // Only half a second after 3.5, which would be no gap by itself. The interruption in between
    // is what opens the third stretch.
    progress(4.0);
    const PlaybackVideoState state = video->state();
    EXPECT_EQ(state.status, "recording");
    EXPECT_EQ(state.start_game_time, 14.5) << "from the first picture on";
    EXPECT_EQ(state.end_game_time, 18.5);
    ASSERT_THAT(state.coverage, SizeIs(3));
    EXPECT_EQ(state.coverage[0].end_media_time, 1.4);
    EXPECT_EQ(state.coverage[1].start_game_time, 17.5);
    EXPECT_EQ(state.coverage[2].start_media_time, 4.0);
    EXPECT_EQ(state.health.invalid_frames, 2u);
    EXPECT_EQ(state.health.interruptions, 1u);
    EXPECT_FALSE(state.health.interrupted);
    EXPECT_THAT(state.clock.unknowns, ElementsAre("capture_discontinuity", "capture_clock_unavailable"));
}

// How a video ends: what the worker did, what became of the file, and what is said of it
TEST_F(WorkerVideoTest, EveryEndHasItsOwnFileStatusAndReason) {
    // Judged by the partial file, before settle_after_exit: it must still be there for unfinished
    // and be gone for the other two. For published, the hash of the final file is compared as
    // well.
    enum class File { none, unfinished, published };
    struct Case {
        Text name;
        std::function<void()> happens;
        Text state;
        File left;
        Text after_exit;  // once the match turned out to have ended normally; empty: the same
        // Expected failure_reason, set in the cases where the worker said Fatal. A recording can
        // fail without it, as when the target exists already.
        std::optional<Text> failure;
    };
    // The file lasts 6 s and the reported progress 5 s, which is the common start of the cases
    // that have pictures.
    const auto recorded = [this] {
        write_partial();
        record(5);
    };
    const Text partly = "ready partial_source_interrupted";
    // The actions are run later, in the loop, and inside them the comma operator keeps the steps
    // in order: the file and its progress have to be there before the worker ends.
    const Case cases[] = {
        {"stopped", [&] { recorded(), end_when_stopped(stopped("ok")); }, "ready ok", File::published},
        {"stopped after an interruption",
         [&] {
             // An interruption that was recovered from still costs the video its "ok", and
             // settling afterwards doesn't give it back.
             recorded();
             worker->say(Interruption{});
             worker->say(Recovered{1, 640, 480});
             end_when_stopped(stopped("ok"));
         },
         partly, File::published},
        {"the game's window closed",
         [&] { recorded(), worker->say(stopped("partial_source_interrupted", true)), worker->end(); }, partly,
         File::published, "ready ok"},
        {"the game's window closed after a gap",
         [&] {
             // The jump from 5 to 7.5 leaves a gap, so a normal end of the match can't turn this
             // one into "ready ok" as it does in the case before. It also reports more than the 6
             // s the file holds.
             recorded(), progress(7.5);
             worker->say(stopped("partial_source_interrupted", true)), worker->end();
         },
         partly, File::published},
        {"the next match was announced before the window closed",
         [&] {
             recorded();
             worker->answer = [](const HostCommand& command) -> test::ScriptedWorker::Answers {
                 // The answer has to carry the id of the command, or the pause would go on
                 // waiting.
                 const auto* pause = std::get_if<Pause>(&command);
                 return pause ? test::ScriptedWorker::Answers{Paused{pause->ack_id}} : test::ScriptedWorker::Answers{};
             };
             // The pause isn't held against the video: it settles to "ready ok" like one that was
             // never paused.
             EXPECT_TRUE(video->pause());
             worker->say(stopped("partial_source_interrupted", true)), worker->end();
         },
         partly, File::published, "ready ok"},
        {"killed", [&] { recorded(), test::cut_off(partial), worker->end(); }, partly, File::published},
        {"failed in the middle",
         [&] {
             // Pictures were recorded and the file plays, so it is published in spite of the
             // failure. The code is kept in failure_reason.
             recorded(), worker->say(Fatal{"video_encoder_frame_failed", "x"}), worker->end();
         },
         partly, File::published, "", "video_encoder_frame_failed"},
        {"failed by the closed window",
         [&] {
             // The same playable file as in the case before, but this code keeps it from being
             // published at first. Once the match is known to have ended normally, the state
             // becomes "ready ok".
             recorded(), worker->say(Fatal{"capture_closed_unexpectedly", "x"}), worker->end();
         },
         "failed capture_closed_unexpectedly", File::unfinished, "ready ok", "capture_closed_unexpectedly"},
        {"failed with a file that doesn't play",
         [&] {
             // Pictures were reported, but the file is no video and can't be published. It stays
             // under its partial name, with the worker's code as the reason.
             record(5), std::ofstream(partial) << "video";
             worker->say(Fatal{"video_encoder_frame_failed", "x"}), worker->end();
         },
         "failed video_encoder_frame_failed", File::unfinished, "", "video_encoder_frame_failed"},
        {"failed before the first picture",
         [&] {
             // Here the reason is the second text of Fatal, where the cases above take the first.
             // As no picture was reported, even a playable partial file is removed.
             write_partial(), worker->say(Fatal{"x:y", "hardware_encoder_unavailable"}), worker->end();
         },
         "failed hardware_encoder_unavailable", File::none, "", "hardware_encoder_unavailable"},
        {"never saw the game",
         [&] { write_partial(), worker->say(stopped("capture_first_frame_timeout")), worker->end(); },
         "failed capture_first_frame_timeout", File::none},
        {"the window closed before the first picture",
         [&] { write_partial(), worker->say(stopped("capture_closed_unexpectedly", true)), worker->end(); },
         "failed capture_closed_unexpectedly", File::none},
        {"killed before the first picture", [&] { write_partial(), worker->end(); },
         "failed recorder_worker_exited_unexpectedly", File::none},
        {"stopped before the first picture", [&] { write_partial(), end_when_stopped(stopped("ok")); },
         "unavailable no_encoded_frames", File::none},
        {"there is a video already", [&] { recorded(), std::ofstream(file) << "old", end_when_stopped(stopped("ok")); },
         "failed playback_video_publish_failed:target_exists", File::unfinished},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        // The cases share one folder, and copy_file in write_partial throws when its target
        // exists.
        for (const auto& old : {file, partial}) fs::remove(old);
        begin();
        c.happens();
        PlaybackVideoState state = video->stop();
        EXPECT_EQ(state.status + " " + state.reason, c.state);
        EXPECT_EQ(state.failure_reason, c.failure);
        EXPECT_EQ(fs::exists(partial), c.left == File::unfinished);
        if (c.left == File::published) {
            EXPECT_EQ(state.sha256, file_sha256_hex(file).value());
            EXPECT_GE(state.frame_count, 40u);
            // Holds for the case that reported 7.5 s too: coverage may not reach beyond the 6 s
            // that can be played.
            EXPECT_LE(state.coverage.back().end_media_time, made_seconds);
        }
        // Works on the copy of the state taken above, as if the match were now known to have ended
        // normally.
        settle_after_exit(state);
        EXPECT_EQ(state.status + " " + state.reason, c.after_exit.empty() ? c.state : c.after_exit);
        // A second stop gives the status of the first one, even where the settled copy says
        // something else by now.
        EXPECT_EQ(video->stop().status, c.state.substr(0, c.state.find(' '))) << "once is enough";
    }
}

TEST_F(WorkerVideoTest, TheClockEndsWithWhatIsLeftOfTheVideo) {
    write_partial();
    // Leaves the file shorter than the 5 s about to be reported, so the clock gets points beyond
    // the end of the video.
    test::cut_off(partial);
    for (int second = 1; second <= 5; ++second) {
        // The extra half-second step keeps the distance between reports small enough for one
        // unbroken stretch.
        progress(second - 0.5);
        progress(second);
        // Media time and this time agree: at second 3 the worker reports 30,000,000 units of 100
        // ns, which are 3000 ms, and game time 103 is observed with 2980 and 3000.
        const auto asked = static_cast<std::uint64_t>(second) * 1000;
        video->observe_game_time(100 + second, asked - 20, asked);
    }
    // Five observations give four calibrated points while the recording still runs.
    EXPECT_EQ(video->state().clock.calibrated.size(), 4u);
    worker->end();
    const PlaybackVideoState state = video->stop();
    const double duration = validate_playback_mp4(file).value().duration_seconds;
    EXPECT_LT(duration, 5);
    // Verified against the length of the cut file. A record still holding the points up to 5 s
    // would reach past it.
    const auto trusted = verify_visual_clock_record(visual_clock_record(state.clock), duration);
    EXPECT_TRUE(trusted) << trusted.error().text();
}

TEST_F(WorkerVideoTest, AnAbortedVideoLeavesNothing) {
    write_partial();
    // A file under the final name has to go as well as the partial one, since the folder must be
    // empty afterwards.
    std::ofstream(file) << "video";
    record(1);
    EXPECT_EQ(video->abort("unsupported_map_12").status, "unavailable");
    EXPECT_EQ(worker->terminated, 1);
    EXPECT_TRUE(fs::is_empty(folder.path()));
}

TEST_F(WorkerVideoTest, NobodyElseIsRecorded) {
    worker->answer = [&](const HostCommand& command) -> test::ScriptedWorker::Answers {
        // An acknowledgement with another id and a progress report come first. The pause has to
        // read past both and wait for its own id.
        if (const auto* pause = std::get_if<Pause>(&command)) return {Paused{99}, Progress{}, Paused{pause->ack_id}};
        if (const auto* resume = std::get_if<Resume>(&command)) return {Resumed{resume->ack_id}};
        return {};
    };
    record(1);
    ASSERT_EQ(video->state().status, "recording");
    video->request_scene(folder.path() / "a.png");
    EXPECT_TRUE(video->take_scene().asked_at_ms);
    EXPECT_TRUE(video->pause());
    // Pausing again succeeds without starting a second pause, which is why one entry is expected
    // below.
    EXPECT_TRUE(video->pause());
    const fs::path late = folder.write("late.png", "png");
    // The picture asked for before the pause arrives during it. It may show somebody else, so it
    // isn't handed over and its file is deleted.
    worker->say(SnapshotReady{.request_id = 1, .png_path = late, .width = 1, .height = 1});
    EXPECT_FALSE(video->take_scene().snapshot);
    EXPECT_FALSE(fs::exists(late));
    // Time spent paused, found again as the 2000 ms between start and end of the pause.
    clock.advance(2s);
    EXPECT_TRUE(video->resume());
    const PlaybackVideoState state = video->state();
    ASSERT_THAT(state.identity_pauses, SizeIs(1));
    EXPECT_EQ(*state.identity_pauses[0].end_unix_ms, state.identity_pauses[0].start_unix_ms + 2000);
    EXPECT_TRUE(state.identity_pauses[0].resumed);
    EXPECT_EQ(worker->terminated, 0);
}

TEST_F(WorkerVideoTest, AWorkerThatCannotBePausedIsEnded) {
    record(1);
    std::jthread time([&](const std::stop_token&) {
        // No answer is scripted, so the pause waits for its time to run out. The clock may move
        // only once somebody sleeps on it; moved earlier, the 3 s would be gone before the wait
        // began.
        if (clock.wait_for_sleepers(1)) clock.advance(3s);
    });
    EXPECT_EQ(video->pause().error().text(), "recorder_identity_pause_timeout");
    EXPECT_EQ(worker->terminated, 1);
    EXPECT_TRUE(video->has_ended());
    // A playable file, so that it is the failed pause and not the content that keeps it from being
    // published.
    write_partial();
    EXPECT_EQ(video->stop().reason, "recorder_identity_pause_failed");
    EXPECT_FALSE(fs::exists(file)) << "it may show another player";
}

// The game has ended, and its player with it, before anybody has looked after the video.
TEST_F(WorkerVideoTest, AVideoThatHasEndedNeedsNoPause) {
    write_partial();
    record(5);
    worker->say(stopped("partial_source_interrupted", true));
    worker->end();
    // Nothing is scripted to acknowledge a pause here, so this succeeds because the video has
    // ended.
    EXPECT_TRUE(video->pause());
    PlaybackVideoState state = video->stop();
    settle_after_exit(state);
    EXPECT_EQ(state.status + " " + state.reason, "ready ok");
}

TEST_F(WorkerVideoTest, HandsOverPicturesForScenes) {
    record(1);
    static_cast<void>(video->state());
    video->request_scene(folder.path() / "a.png");
    // An answer to another request leaves this one open, so the time it was asked is still
    // reported.
    worker->say(SnapshotSkipped{7, "another one's"});
    EXPECT_EQ(video->take_scene().asked_at_ms, clock.unix_ms_u64());
    const fs::path first = folder.write("a.png", "png"), second = folder.write("b.png", "png");
    worker->say(SnapshotReady{1, first, 640, 480, 19'999, 5});
    // A second picture for the same request takes the place of the first, whose file is deleted.
    worker->say(SnapshotReady{1, second, 640, 480, 19'999, 6});
    const SceneAnswer answer = video->take_scene();
    ASSERT_TRUE(answer.snapshot);
    EXPECT_EQ(answer.snapshot->file, second);
    // 19'999 units of 100 ns are 1.9999 ms, cut down to 1.
    EXPECT_EQ(answer.snapshot->monotonic_ms, 1u);
    EXPECT_FALSE(answer.asked_at_ms);
    EXPECT_FALSE(fs::exists(first));
    // A picture is handed over once.
    EXPECT_FALSE(video->take_scene().snapshot);
}

}
}
