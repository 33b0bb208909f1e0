/*
 * Tests the side of the recorder that starts a worker process, sends it commands and receives its
 * events. Some tests record a real window with this executable as the worker, and others let a
 * shell script play the worker to produce failures and timings that a real one seldom shows. The
 * host comes from `start_recorder_worker`, and `stop_recorder_worker` takes it over and returns
 * the events that were still to come.
 */
#include "platform/recorder/recorder_host.hpp"
#include <gmock/gmock.h>
#include "platform/recorder/mp4_validation.hpp"
#include "platform/system/folders.hpp"
#include "recorded_game.hpp"
#include "support/captured.hpp"
#include "support/patience.hpp"

namespace tarnivel::recorder {
namespace {

using test::patience;

Scope limit(Duration longest = patience) { return Scope().within(longest); }

// Events of other kinds that come first are dropped, so tests must ask in the order in which the
// worker answers. Empty if the host has no further event to give within the limit.
template <class Event>
std::optional<Event> next(RecorderHost& host) {
    while (auto event = host.recv_recorder_event_timeout(limit()))
        if (auto* wanted = std::get_if<Event>(&*event)) return *wanted;
    return {};
}

// Returns 0 if there is none, which the tests below also use to prove that no worker was left
// behind.
std::uint32_t worker_of(std::uint32_t host, std::string_view name) {
    for (const ProcessEntry& process : list_processes())
        if (process.parent == host && process.name == name) return process.pid;
    return 0;
}

using RecorderHostTest = RecordedGame;

TEST_F(RecorderHostTest, RecordsWithThisProgramAsItsWorker) {
    const test::CapturedLog log;
    auto recorder = start_recorder_worker(limit(), recorder_worker_command_line().value(), request());
    ASSERT_TRUE(recorder) << recorder.error().text();
    RecorderHost& host = *recorder->host;
    EXPECT_EQ(recorder->started.capture_backend, "windows_graphics_capture_game_window");
    EXPECT_EQ(next<FirstFrame>(host)->source_width, 640);

    // This call uses up number 1, so the pause below carries 2 and is acknowledged with 2. The
    // later commands set their numbers by hand.
    EXPECT_EQ(host.next_recorder_request_id(), 1);
    EXPECT_TRUE(host.send_recorder_command(Pause{host.next_recorder_request_id()}));
    EXPECT_EQ(next<Paused>(host)->ack_id, 2);
    EXPECT_TRUE(host.send_recorder_command(Resume{3}));
    EXPECT_EQ(next<Resumed>(host)->ack_id, 3);
    EXPECT_TRUE(host.send_recorder_command(RequestSnapshot{4, folder.path() / "still.png"}));
    EXPECT_EQ(next<SnapshotReady>(host)->request_id, 4);
    EXPECT_TRUE(host.recorder_worker_is_running());

    const auto stopped = stop_recorder_worker(limit(), std::move(recorder->host));
    ASSERT_TRUE(stopped && stopped->last);
    EXPECT_EQ(std::get<Stopped>(*stopped->last).reason, "ok");
    // The count that the worker reports must be the count that a reader finds in the file.
    EXPECT_EQ(validate_playback_mp4(video)->video_sample_count, std::get<Stopped>(*stopped->last).frame_count);
    // The encoder speaks of itself on the worker's error output.
    EXPECT_GT(log.count("tarnivel_recorder_worker DEBUG [libx264"), 0);
}

TEST_F(RecorderHostTest, ItsWorkerFinishesTheFileWhenTheProgramIsKilled) {
    std::optional<ChildProcess> program(
        ChildProcess::start({*executable_path(), {"--recorder-host", write_command(request()).value()}}).value());
    std::string said;
    // The text also matches 40 and the like, but any match means at least 4 pictures, which is
    // what the end of the test relies on.
    while (!said.contains(R"("frame_count":4)")) {
        const auto more = program->read_output(limit());
        ASSERT_TRUE(more && !more->empty()) << said;
        said += *more;
    }
    // The worker must be found while the program lives: once its parent is dead it is handed to
    // another process and can't be looked up by parent. The open handle still allows waiting for
    // its end.
    const auto worker =
        ProcessHandle::open(worker_of(program->process().pid(), executable_path()->filename().string()));
    ASSERT_TRUE(worker);
    program.reset();
    EXPECT_TRUE(worker->wait(limit()));
    const auto summary = validate_playback_mp4(video);
    ASSERT_TRUE(summary) << summary.error().text();
    EXPECT_GE(summary->video_sample_count, 4);
    EXPECT_FALSE(summary->needs_truncation);
}

// Workers that a shell plays
constexpr std::string_view started_line =
    R"(echo '{"event":"started","capture_backend":"b","route":"dda_client_roi","encoder_name":"e","adapter_name":"",)"
    R"("audio_backend":"disabled","width":2,"height":2,"fps":30,"bitrate_bps":1}';)";

// The request is left empty because the scripts at most read it as a line and do not look into it.
Result<StartedRecorder> start(std::string_view script, Duration longest = patience) {
    return start_recorder_worker(limit(longest), {.path = "sh", .arguments = {"-c", std::string(script)}}, {});
}

TEST(RecorderHostStart, SaysWhyThereIsNoRecording) {
    struct Case {
        std::string script, failure;
    };
    // The first script stays alive after its message, so the failure must come from the message
    // and not from an exit. The second takes the request and exits without a word. The third sends
    // noise, an empty line and an event that is no answer to a start, none of which may count as
    // one.
    const Case cases[] = {
        {R"(echo '{"event":"fatal","code":"mf_startup_failed","detail":"a: b"}'; cat)", "mf_startup_failed:a: b"},
        {"read line; exit 3", "recorder_worker_exited_during_start"},
        {R"(printf 'what?\n\n{"event":"paused","ack_id":1}\r\n'; cat >&2)", "recorder_worker_start_timeout"},
    };
    for (const auto& [script, failure] : cases) {
        // Only the case that is meant to run out of time gets a short limit, so a slow machine
        // doesn't turn the other failures into timeouts.
        const auto recorder = start(script, failure.ends_with("timeout") ? 300ms : patience);
        ASSERT_FALSE(recorder) << script;
        EXPECT_EQ(recorder.error().text(), failure);
        // A failed start must not leave its shell running, even where the script would wait on.
        EXPECT_EQ(worker_of(own_process_id(), "sh"), 0) << script;
    }
    const auto none = start_recorder_worker(limit(), {.path = "/no/such/program"}, {});
    EXPECT_THAT(none.error().text(), testing::StartsWith("recorder_worker_spawn_failed:"));
}

TEST(RecorderHostStop, TakesWhatComesBeforeTheEnd) {
    const std::string paused = R"(echo '{"event":"paused","ack_id":5}';)";
    const std::string fatal = R"(echo '{"event":"fatal","code":"c","detail":"d"}';)";
    struct Case {
        std::string script;
        std::size_t events;
        bool has_last;
    };
    // `read a` takes the request and `read b` the stop command. The first script thus has one
    // event waiting before the stop and sends another after it, and its fatal event becomes `last`
    // instead of being counted. In the second, `cat` ends when its input is closed, and a worker
    // that leaves without a final event still counts as stopped.
    const Case cases[] = {
        {"read a; " + std::string(started_line) + paused + "read b;" + paused + fatal, 2, true},
        {"read a; " + std::string(started_line) + paused + "cat >&2", 1, false},
    };
    for (const Case& c : cases) {
        auto recorder = start(c.script);
        ASSERT_TRUE(recorder) << recorder.error().text();
        const auto stopped = stop_recorder_worker(limit(), std::move(recorder->host));
        ASSERT_TRUE(stopped) << stopped.error().text();
        EXPECT_EQ(stopped->events, std::vector<WorkerEvent>(c.events, Paused{5})) << c.script;
        EXPECT_EQ(stopped->last.has_value(), c.has_last);
    }

    // This worker neither reads its input nor ends by itself, so stopping has to give up at the
    // limit and still get rid of the process.
    auto deaf = start(std::string(started_line) + "while :; do sleep 1; done");
    const auto refused = stop_recorder_worker(limit(300ms), std::move(deaf->host));
    EXPECT_EQ(refused.error().text(), "recorder_worker_stop_timeout");
    EXPECT_EQ(worker_of(own_process_id(), "sh"), 0);
}

TEST(RecorderHostStop, NoticesThatTheWorkerWasKilled) {
    const auto recorder = start("read -r _; " + std::string(started_line) + "kill -9 $$");
    ASSERT_TRUE(recorder) << recorder.error().text();
    // The scope has no limit: the call must return because the worker's output has ended, or the
    // test would hang.
    EXPECT_EQ(recorder->host->recv_recorder_event_timeout(Scope()), std::nullopt);
    EXPECT_FALSE(recorder->host->recorder_worker_is_running());
    // Ending a worker that is already dead must do no harm, and a command sent afterwards must
    // fail with an error.
    recorder->host->terminate_recorder_worker();
    EXPECT_EQ(recorder->host->send_recorder_command(Pause{1}).error().text(), "recorder_worker_stdin_closed");
}

}
}
