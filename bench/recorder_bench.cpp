/*
 * Compares the processor time for one recorded picture in two ways: run_recording_session() inside
 * this process, and ffmpeg as a child process. Both record the same moving window for ten seconds.
 * Each pass divides the processor time used by the number of pictures that came out and hands that
 * over as its own time, so the results are milliseconds of processor time for a picture, not time
 * that went by.
 */
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include "data_folder.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "platform/recorder/recording_session.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/windows.hpp"
#include "support/display.hpp"

// What a picture of a recorded match costs the processor, beside the same picture recorded by the encoder's own
// program.
namespace tarnivel::recorder {
namespace {

// The arguments for ffmpeg further down repeat the rate of 60 and the 9 Mbit/s, and the game's
// picture repeats the size and the rate. They have to change together, or the two benchmarks no
// longer compare like with like.
constexpr std::uint32_t width = 1920, height = 1080, fps = 60, bitrate = 9'000'000;
// The same ten seconds as "-t 10" in the other benchmark.
constexpr Duration recorded = 10s;

// Adds the time spent in the program and in the kernel on its behalf: 2 s and 500,000 us become
// 2500 ms. RUSAGE_SELF covers all threads of this process; RUSAGE_CHILDREN covers only children
// that have ended and been waited for.
double processor_ms(int whose) {
    rusage used{};
    ::getrusage(whose, &used);
    const auto ms = [](const timeval& time) {
        return static_cast<double>(time.tv_sec) * 1000 + static_cast<double>(time.tv_usec) / 1000;
    };
    return ms(used.ru_utime) + ms(used.ru_stime);
}

// A game whose picture changes everywhere, 60 times a second
class MovingGame {
public:
    // DISPLAY is set before ffplay starts, because the child inherits it and opens its window on
    // that screen. It stays set for the benchmarks, which look for the window there too.
    MovingGame() {
        ::setenv("DISPLAY", screen_.name().c_str(), 1);
        // Drawing in software, so the game needs no graphics card on the test screen.
        game_.emplace(ChildProcess::start(
                          {.path = "ffplay",
                           .arguments = {"-v", "error", "-noborder", "-left", "0", "-top", "0", "-window_title", "game",
                                         "-f", "lavfi", "-i", "testsrc2=size=1920x1080:rate=60"},
                           .environment = {{"SDL_RENDER_DRIVER", "software"}, {"SDL_FRAMEBUFFER_ACCELERATION", "0"}}})
                          .value());
        // The window comes some time after the process has started. Asking for the width as well
        // as the title passes over a window that doesn't have its full size yet.
        while (window_ == 0) {
            const auto windows = list_windows().value();
            for (const DesktopWindow& window : windows)
                if (window.title == "game" && window.bounds.width == width) window_ = window.id;
        }
    }
    WindowId window() const { return window_; }

private:
    // Declared before the game, so the screen is there first and goes last.
    const test::Display screen_{width, height};
    std::optional<ChildProcess> game_;
    WindowId window_ = 0;
};

void recorded_picture(benchmark::State& state) {
    const MovingGame game;
    const DataFolder folder;
    // Without sound and with a single capture route, so the time is that of the pictures alone.
    const StartRequest request{.target_hwnd = game.window(),
                               .output_path = folder.path() / "video.mp4",
                               .output_width = width,
                               .output_height = height,
                               .fps = fps,
                               .bitrate_bps = bitrate,
                               .preferred_routes = {CaptureRouteMode::own_pictures},
                               .audio_preference = AudioCapturePreference::disabled};
    for (auto _ : state) {
        // The queue is declared before the tasks, so it outlives the pool whose task puts the stop
        // into it.
        Queue<HostCommand> commands;
        TaskPool tasks;
        double before = 0, pictures = 0, dropped = 0;
        // The call lasts until the recording has ended, so the stop has to come from a task. The
        // first picture starts both the measurement and the ten seconds, which leaves the start-up
        // out; the last event brings the number of pictures.
        const auto ended = run_recording_session(request, commands, [&](const WorkerEvent& event) {
            if (std::holds_alternative<FirstFrame>(event)) {
                before = processor_ms(RUSAGE_SELF);
                tasks.start("end", [&](const Scope& scope) {
                    static_cast<void>(scope.sleep(recorded));
                    commands.offer(Stop{});
                });
            }
            if (const auto* stopped = std::get_if<Stopped>(&event)) {
                pictures = static_cast<double>(stopped->frame_count);
                dropped = static_cast<double>(stopped->dropped_frames);
            }
        });
        if (!ended) return state.SkipWithError(ended.error().text().c_str());
        // The time is expected in seconds: 3000 ms for 600 pictures give 0.005, shown as 5 ms. The
        // game is a process of its own and doesn't count here.
        state.SetIterationTime((processor_ms(RUSAGE_SELF) - before) / 1000 / pictures);
        state.counters["pictures"] = pictures;
        state.counters["dropped"] = dropped;
    }
}

void picture_of_the_encoders_program(benchmark::State& state) {
    const MovingGame game;
    const DataFolder folder;
    const std::string file = folder.path() / "video.mp4";
    // Needs the game to be made first, since that sets DISPLAY and supplies the window's number.
    // The passes all write the same file, hence -y.
    const std::vector<std::string> arguments = {"-v",
                                                "error",
                                                "-y",
                                                "-f",
                                                "x11grab",
                                                "-draw_mouse",
                                                "0",
                                                "-framerate",
                                                "60",
                                                "-window_id",
                                                std::to_string(game.window()),
                                                "-i",
                                                ::getenv("DISPLAY"),
                                                "-t",
                                                "10",
                                                "-fps_mode",
                                                "passthrough",
                                                "-c:v",
                                                "libx264",
                                                "-preset",
                                                "superfast",
                                                "-profile:v",
                                                "main",
                                                "-pix_fmt",
                                                "yuv420p",
                                                "-threads:v",
                                                "4",
                                                "-b:v",
                                                "9M",
                                                "-maxrate",
                                                "9M",
                                                "-bufsize",
                                                "9M",
                                                "-g",
                                                "120",
                                                "-bf",
                                                "0",
                                                "-sc_threshold",
                                                "0",
                                                "-rc-lookahead",
                                                "0",
                                                "-movflags",
                                                "frag_keyframe+empty_moov+default_base_moof",
                                                file};
    for (auto _ : state) {
        // The total of ended children grows from run to run, so only the difference belongs to
        // this one. The game is still running and isn't in it.
        const double before = processor_ms(RUSAGE_CHILDREN);
        const auto run = run_program(Scope(), {.path = "ffmpeg", .arguments = arguments});
        // The pictures are counted in the finished file, and a file that can't be validated gives
        // no result. The check runs in this process, so it doesn't add to the children's time.
        const auto video = validate_playback_mp4(file);
        // If ffmpeg couldn't be run, the reason is in run's error; if it ran but left no valid
        // video, what it wrote as errors is shown.
        if (!run || !video) return state.SkipWithError(run ? run->errors.c_str() : run.error().text().c_str());
        state.SetIterationTime((processor_ms(RUSAGE_CHILDREN) - before) / 1000 / video->video_sample_count);
        state.counters["pictures"] = video->video_sample_count;
    }
}

// Manual time makes the benchmark report what SetIterationTime() was given in place of its own
// clock.
BENCHMARK(recorded_picture)->Iterations(3)->Unit(benchmark::kMillisecond)->UseManualTime();
BENCHMARK(picture_of_the_encoders_program)->Iterations(3)->Unit(benchmark::kMillisecond)->UseManualTime();

}
}
