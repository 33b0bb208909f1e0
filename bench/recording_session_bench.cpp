#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <sys/stat.h>
#include "running_match.hpp"

// What a recording takes from the game that it records.
namespace tarnivel::recording {
namespace {

// From the game's answer to all documents on the disk, with what the coach knows
void sample_of_a_match(benchmark::State& state) {
    RunningMatch match;
    match.tick();
    for (auto _ : state) match.tick();
    const auto samples = static_cast<benchmark::IterationCount>(match.runtime.recorder().session()->sample_count);
    if (samples != state.iterations() + 1) state.SkipWithError("a sample is missing");
}
BENCHMARK(sample_of_a_match)->Unit(benchmark::kMillisecond);

// Nobody reads the pipe in the place of the file, so whoever writes it waits.
void decision_while_the_disk_hangs(benchmark::State& state) {
    RunningMatch match;
    match.tick();
    const fs::path file = match.runtime.recorder().session()->file(session_files::decision_events);
    ::mkfifo(file.c_str(), 0600);
    TaskPool writer;
    writer.start("side files", [&](Scope& scope) { match.runtime.recorder().side_files.run(scope); });
    for (auto _ : state) match.runtime.append_runtime_decision_event(Json::object({{"action", "recall"}}));

    const OpenFile reader(::open(file.c_str(), O_RDWR | O_CLOEXEC));
    if (!match.runtime.recorder().side_files.finish(Scope().within(10s))) state.SkipWithError("it never went on");
}
BENCHMARK(decision_while_the_disk_hangs)->Unit(benchmark::kMicrosecond);

}
}
