/*
 * Records a test film with ffmpeg, joins twelve clips of it with crossfades, and reports the time
 * and the peak memory of the child processes. The film and the montage both lie in a temporary
 * work folder. A failed step, or a peak above one gigabyte, marks the benchmark as failed.
 */
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include "platform/system/child_process.hpp"
#include "platform/system/work_folder.hpp"
#include "services/recording/montage/montage_job.hpp"

// The longest highlights that a player can choose. They are made while he may play again, so ffmpeg must leave the game
// its memory.
namespace tarnivel::recording {
namespace {

Result<> make_recording(const std::filesystem::path& file) {
    // Both lavfi sources run without end, so it is -t that stops the recording after 70 seconds.
    // At 60 frames a second, -g 120 allows at most 2 seconds between key frames.
    const auto made = TRY(run_program(
        Scope(), {.path = "ffmpeg", .arguments = {"-loglevel",  "error",
                                                  "-f",         "lavfi",
                                                  "-i",         "testsrc2=s=1920x1080:r=60",
                                                  "-f",         "lavfi",
                                                  "-i",         "sine",
                                                  "-t",         "70",
                                                  "-threads",   "2",
                                                  "-c:v",       "libx264",
                                                  "-preset",    "ultrafast",
                                                  "-pix_fmt",   "yuv420p",
                                                  "-g",         "120",
                                                  "-c:a",       "aac",
                                                  "-movflags",  "frag_keyframe+empty_moov+default_base_moof",
                                                  file.string()}}));
    // TRY passes on a failure to run the program. An ffmpeg that ran but reported an error is
    // caught here, with its messages.
    if (made.exit_code != 0) return fail(made.errors);
    return {};
}

void twelve_highlights(benchmark::State& state) {
    constexpr double kilobytes_in_gigabyte = 1e6;
    const auto folder = WorkFolder::make().value();
    const std::filesystem::path film = folder.path() / "film.mp4";
    MontageJob job{.clips = {},
                   .options = {.crossfade = true},
                   .file = folder.path() / "montage.mp4",
                   .is_wanted = [] { return true; },
                   .report_progress = [](double) {}};
    // Each clip lasts 5 seconds and starts 0.1 seconds after the last one ends. The twelfth runs
    // from 58.4 to 63.4 seconds, inside the 70 of the film, which more or longer clips could
    // exceed.
    for (int i = 0; i < 12; ++i) job.clips.push_back({"clip", film, 2.3 + 5.1 * i, 7.3 + 5.1 * i});
    const auto tools = find_video_tools(Scope());
    if (const auto made = make_recording(film); !made || !tools) return state.SkipWithError("no recording");
    for (auto _ : state)
        if (const auto made = run_montage_job(Scope(), *tools, job); !made)
            return state.SkipWithError(made.error().message().c_str());
    rusage children{};
    ::getrusage(RUSAGE_CHILDREN, &children);  // of the largest one
    // Linux gives ru_maxrss in kilobytes, so 1,500,000 is shown as 1.5. It covers children that
    // have ended and been waited for, the one that made the film included.
    state.counters["ffmpeg_gb"] = static_cast<double>(children.ru_maxrss) / kilobytes_in_gigabyte;
    if (static_cast<double>(children.ru_maxrss) > kilobytes_in_gigabyte) state.SkipWithError("ffmpeg takes too much");
}
// Once is enough: the peak covers the whole life of the process, so further runs could raise it
// but not lower it.
BENCHMARK(twelve_highlights)->Iterations(1)->Unit(benchmark::kMillisecond);

}
}
