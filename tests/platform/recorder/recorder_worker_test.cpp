/*
 * Runs the recorder worker as a separate process and speaks to it as a host would, with one JSON
 * line for each command and event. The tests wait for an event before they take the next step, so
 * that pictures, pauses and sound changes fall into a known order. Afterwards `ffmpeg` decodes the
 * finished video, and its pictures and sound are compared with what the worker reported.
 */
#include <gtest/gtest.h>
#include "platform/recorder/messages.hpp"
#include "platform/recorder/recorder_program.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/folders.hpp"
#include "recorded_game.hpp"
#include "support/patience.hpp"
#include "support/sound_server.hpp"

namespace tarnivel::recorder {
namespace {

using test::patience;

// A worker process with its input and output. Output comes in chunks that needn't end where a line
// ends, so `text_` keeps what was read beyond the last line taken.
class Worker {
public:
    Worker() : process_(ChildProcess::start({*executable_path(), {std::string(worker_switch)}}).value()) {}

    void tell(const HostCommand& command) { tell(write_command(command).value()); }
    void tell(const std::string& line) { EXPECT_TRUE(process_.write(limit_, line + "\n")); }
    void close_input() { process_.close_input(); }
    // Gives -1 if no exit code could be had, which none of the tests expects.
    int exit_code() { return process_.wait(limit_).value_or(-1); }

    // The next event of this kind that passes the test; those before it are dropped.
    template <class Event>
    std::optional<Event> next(const std::function<bool(const Event&)>& test = [](const Event&) { return true; }) {
        while (const auto event = next_event()) {
            if (const auto* wanted = std::get_if<Event>(&*event); wanted && test(*wanted)) return *wanted;
            // A fatal event that was not asked for fails the test with its reason, which would
            // otherwise be lost among the dropped events.
            if (const auto* fatal = std::get_if<Fatal>(&*event)) ADD_FAILURE() << fatal->code << ": " << fatal->detail;
        }
        return {};
    }
    // Empty if the output ends or the limit passes before a whole line is there. A line that can't
    // be read gives the same result but also fails the test.
    std::optional<WorkerEvent> next_event() {
        std::size_t end = 0;
        while ((end = text_.find('\n')) == std::string::npos) {
            const auto more = process_.read_output(limit_);
            if (!more || more->empty()) return {};
            text_ += *more;
        }
        const auto event = read_event(std::string_view(text_).substr(0, end));
        EXPECT_TRUE(event) << text_;
        text_.erase(0, end + 1);
        return event ? std::optional(*event) : std::nullopt;
    }

private:
    const Scope limit_ = Scope().within(patience);
    ChildProcess process_;
    std::string text_;
};

// The middle of each picture in the video, as 0xRRGGBB
std::vector<std::uint32_t> colours_of(const std::filesystem::path& video) {
    // The crop is centred and leaves 2 x 2 pixels of 3 bytes, so 12 bytes a picture, of which the
    // first pixel is used. `passthrough` keeps `ffmpeg` from doubling or dropping pictures, so
    // their number can be compared with the worker's count.
    const auto decoded = run_program(Scope().within(patience),
                                     {.path = "ffmpeg",
                                      .arguments = {"-v", "error", "-i", video, "-vf", "crop=2:2", "-fps_mode",
                                                    "passthrough", "-f", "rawvideo", "-pix_fmt", "rgb24", "-"}});
    EXPECT_TRUE(decoded && decoded->exit_code == 0) << (decoded ? decoded->errors : decoded.error().text());
    std::vector<std::uint32_t> colours;
    constexpr std::size_t picture = 12;
    for (std::size_t at = 0; decoded && at + picture <= decoded->output.size(); at += picture) {
        // Goes through an unsigned byte, as a signed `char` of 0xE0 would become 0xFFFFFFE0 and
        // spoil the other two colours.
        const auto value = [&](std::size_t i) {
            return std::uint32_t{static_cast<std::uint8_t>(decoded->output[at + i])};
        };
        colours.push_back(value(0) << 16 | value(1) << 8 | value(2));
    }
    return colours;
}
// The bounds are wide because encoding shifts colours. The blue 0x2040E0 has 32 of red and 224 of
// blue and stays far from them.
bool is_red(std::uint32_t colour) { return (colour >> 16) > 150 && (colour & 0xFF) < 100; }

using RecorderWorkerTest = RecordedGame;

bool has_frames(const Progress& progress) { return progress.frame_count >= 10; }

TEST_F(RecorderWorkerTest, RecordsTheGameButNotItsPauses) {
    fill(0x2040E0);
    Worker worker;
    // A line that is no command must be passed over, and the request behind it still obeyed.
    worker.tell("what?");
    worker.tell(request());
    const auto started = worker.next<Started>();
    ASSERT_TRUE(started);
    EXPECT_EQ(started->capture_backend, "windows_graphics_capture_game_window");
    EXPECT_EQ(started->fallback_reason, std::nullopt);
    EXPECT_EQ(worker.next<FirstFrame>()->source_width, 640);
    ASSERT_TRUE(worker.next<Progress>(has_frames));

    worker.tell(Pause{7});
    EXPECT_EQ(worker.next<Paused>()->ack_id, 7);
    // Red is shown only between the answer to the pause and the resume. Filled any earlier, or not
    // taken back in time, it could rightly be in the video and the last check would prove nothing.
    fill(0xFF0000);
    worker.tell(RequestSnapshot{1, folder.path() / "paused.png"});
    EXPECT_EQ(worker.next<SnapshotSkipped>()->reason, "identity_paused");
    fill(0x2040E0);
    worker.tell(Resume{8});
    EXPECT_EQ(worker.next<Resumed>()->ack_id, 8);

    // The folder `stills` doesn't exist yet, so the worker has to make it.
    worker.tell(RequestSnapshot{2, folder.path() / "stills" / "one.png"});
    const auto still = worker.next<SnapshotReady>();
    ASSERT_TRUE(still);
    EXPECT_EQ(still->width, 640);
    EXPECT_TRUE(std::filesystem::exists(folder.path() / "stills" / "one.png"));

    worker.tell(Stop{});
    const auto stopped = worker.next<Stopped>();
    ASSERT_TRUE(stopped);
    EXPECT_EQ(stopped->reason, "ok");
    EXPECT_FALSE(stopped->source_closed_unexpectedly);
    EXPECT_EQ(worker.exit_code(), 0);
    const auto colours = colours_of(video);
    // Also shows that no picture was lost between the worker's count and the file.
    EXPECT_EQ(colours.size(), stopped->frame_count);
    EXPECT_TRUE(std::ranges::none_of(colours, is_red));
}

// How loud the video becomes within a second from there
int loudness_from(const std::filesystem::path& video, double second) {
    // The output is 16-bit samples with the low byte first. Reading from byte 1 in steps of 2
    // takes just the high bytes, which is exact enough: a high byte of 16 counts as 4096. The sign
    // is kept, so loud negative samples count as well.
    const auto decoded = run_program(
        Scope().within(patience),
        {.path = "ffmpeg",
         .arguments = {"-v", "error", "-ss", std::to_string(second), "-t", "1", "-i", video, "-f", "s16le", "-"}});
    EXPECT_TRUE(decoded && decoded->exit_code == 0);
    int loudest = 0;
    for (std::size_t at = 1; decoded && at < decoded->output.size(); at += 2)
        loudest = std::max(loudest, std::abs(256 * static_cast<signed char>(decoded->output[at])));
    return loudest;
}

TEST_F(RecorderWorkerTest, GoesOnHearingTheGameWhereverItPlays) {
    const test::SoundServer server;
    const std::string headset = server.plug_in_output("headset");
    const ChildProcess sound = ChildProcess::start({.path = "ffmpeg",
                                                    .arguments = {"-v", "error", "-f", "lavfi", "-i", "sine", "-f",
                                                                  "pulse", "-device", "headset", "game"}})
                                   .value();
    // The sound must be playing before the worker is asked for it, as the request names the
    // process that plays it.
    EXPECT_TRUE(test::eventually([&] { return server.players() == 1; }));
    auto with_sound = request();
    with_sound.audio_preference = AudioCapturePreference::game_audio;
    with_sound.target_pid = sound.process().pid();
    Worker worker;
    worker.tell(with_sound);
    EXPECT_EQ(worker.next<Started>()->audio_warning, std::nullopt);
    EXPECT_TRUE(test::eventually([&] { return server.recordings() == 1; }));

    std::vector<double> changes;
    // Notes the second of the video at which a change has taken effect, then waits until enough
    // sound is recorded behind it.
    const auto record_on = [&] {
        worker.tell(Resume{});  // its answer comes after all that was told before
        EXPECT_TRUE(worker.next<Resumed>());
        const std::uint64_t begun = worker.next<Progress>()->audio_packets;
        // At 50 packets a second, 75 are 1.5 s: the half second that the check skips and the
        // second that it listens to. Begun at packet 100, the change is noted at 2 s and the check
        // hears 2.5 s to 3.5 s.
        EXPECT_TRUE(worker.next<Progress>([&](const Progress& now) { return now.audio_packets > begun + 75; }));
        changes.push_back(static_cast<double>(begun) / 50);
    };
    server.end(headset);  // the server leads the game's sound on to another output
    record_on();
    server.play_on("nowhere");
    record_on();
    worker.tell(Stop{});
    EXPECT_TRUE(worker.next<Stopped>()->has_audio);
    // What it had heard before a change ends within 400 ms.
    for (const double change : changes) EXPECT_GT(loudness_from(video, change + 0.5), 1000) << change;
}

TEST_F(RecorderWorkerTest, FinishesItsFileWhateverEndsTheRecording) {
    struct Case {
        std::string_view reason;
        bool source_closed;
        std::function<void(Worker&)> end;
    };
    // The case that closes the window has to be last, since the window isn't opened again and a
    // further worker would find nothing to record.
    const Case cases[] = {
        {"host_disconnected", false, [](Worker& worker) { worker.close_input(); }},
        {"partial_source_interrupted", true, [this](Worker&) { game.reset(); }},
    };
    for (const Case& c : cases) {
        Worker worker;
        worker.tell(request());
        ASSERT_TRUE(worker.next<Progress>(has_frames));
        c.end(worker);
        const auto stopped = worker.next<Stopped>();
        ASSERT_TRUE(stopped);
        EXPECT_EQ(stopped->reason, c.reason);
        EXPECT_EQ(stopped->source_closed_unexpectedly, c.source_closed);
        EXPECT_EQ(worker.exit_code(), 0);
        // Both recordings go to the same path, so for the second this also shows that nothing of
        // the first is left in the file.
        EXPECT_EQ(colours_of(video).size(), stopped->frame_count);
    }
}

TEST_F(RecorderWorkerTest, SaysWhyItCannotStart) {
    auto without_window = request();
    // Stands for a window that can't be recorded, so that each route fails.
    without_window.target_hwnd = 1;
    const std::pair<HostCommand, std::string> cases[] = {
        {Pause{1}, "worker_unexpected_command"},
        {without_window, "capture_all_routes_failed"},
    };
    for (const auto& [command, code] : cases) {
        Worker worker;
        worker.tell(command);
        // Takes the very first event, so nothing such as a start may be reported before the
        // failure.
        const auto event = worker.next_event();
        ASSERT_TRUE(event && std::holds_alternative<Fatal>(*event)) << code;
        EXPECT_EQ(std::get<Fatal>(*event).code, code);
        EXPECT_EQ(worker.exit_code(), 1);
        EXPECT_FALSE(std::filesystem::exists(video));
    }
    // A stop before any recording is no failure: the worker leaves without an event and with exit
    // code 0.
    Worker unused;
    unused.tell(Stop{});
    EXPECT_EQ(unused.next_event(), std::nullopt);
    EXPECT_EQ(unused.exit_code(), 0);
}

}
}
