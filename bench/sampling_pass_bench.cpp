/*
 * Times two pieces of the diagnostics: a sample of the machine beside 500 foreign processes and 60
 * waiting tasks, and a checkpoint that collects areas and writes them to an archive. Both note the
 * CPU time of each pass on their own thread, then sort the notes and report the median and the
 * largest. The benchmark's own clock runs beside that.
 */
#include <benchmark/benchmark.h>
#include <algorithm>
#include <csignal>
#include <ctime>
#include "base/core/text.hpp"
#include "platform/system/child_process.hpp"
#include "platform/web_view/application.hpp"
#include "services/diagnostics/archive_projection.hpp"
#include "services/diagnostics/checkpoint_budget.hpp"
#include "services/diagnostics/machine_watch.hpp"
#include "services/diagnostics/session_archive.hpp"
#include "support/surroundings.hpp"

// What the program's look at itself costs, every five seconds beside a running game, on a machine where much else runs.
namespace tarnivel::diagnostics {
namespace {

namespace fs = std::filesystem;

// They belong to nobody here, as the player's other programs do.
class OtherProcesses {
public:
    explicit OtherProcesses(int count) {
        // The shell starts each sleep in the background, prints its pid and ends, which leaves the
        // sleeps without their parent. Their output goes to /dev/null, or they would hold the pipe
        // open from which the pids are read. After 120 seconds they end by themselves, so the
        // passes have to be done by then.
        const std::string script =
            fmt::format("for i in $(seq {}); do sleep 120 </dev/null >/dev/null 2>&1 & echo $!; done", count);
        const auto started = run_program(Scope().within(30s), {.path = "/bin/sh", .arguments = {"-c", script}});
        for (const std::string_view pid : split_white_space(started.value().output))
            pids_.push_back(static_cast<pid_t>(*parse_u64(pid)));
    }
    ~OtherProcesses() {
        for (const pid_t pid : pids_) ::kill(pid, SIGTERM);
    }
    // A copy would send the signal to the same pids a second time.
    OtherProcesses(const OtherProcesses&) = delete;

private:
    std::vector<pid_t> pids_;
};

// Counts only what the calling thread has used, so neither waiting nor the work of other threads
// is in it. 1 s and 500'000'000 ns give 1500.
double cpu_ms() {
    timespec used{};
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
    return static_cast<double>(used.tv_sec) * 1e3 + static_cast<double>(used.tv_nsec) / 1e6;
}

void sampling_pass(benchmark::State& state) {
    const OtherProcesses others(500);
    Application application{ApplicationOptions()};
    application.create_window({.label = "main"}).value();
    Snapshots snapshots;
    // The sidecar is given as this very process, so there is a live one to look at, and no game
    // window is reported.
    watch_machine(snapshots, application,
                  {.sidecar_process = [] { return std::optional(own_process_id()); },
                   .game_window_mode = [] { return std::nullopt; },
                   .game_window = [] { return std::nullopt; }});
    // Threads that wait, as the program has them; the system keeps each one's children apart.
    TaskPool tasks;
    for (int i = 0; i < 60; ++i) tasks.start("waits", [](const Scope& scope) { static_cast<void>(scope.sleep(1h)); });

    std::vector<double> passes;
    for (auto _ : state) {
        const double before = cpu_ms();
        snapshots.sample(
            {.unix_ms = system_clock().unix_ms_u64(), .now = system_clock().now(), .phase = GamePhase::lobby});
        passes.push_back(cpu_ms() - before);
    }
    // Sorted upwards, so the middle is the median and the end the slowest pass. With 500
    // iterations the median is the entry at index 250.
    std::ranges::sort(passes);
    state.counters["median_ms"] = passes[passes.size() / 2];
    state.counters["most_ms"] = passes.back();
}
BENCHMARK(sampling_pass)->Iterations(500)->Unit(benchmark::kMillisecond);

// What an area tells after an eventful evening
Json long_timeline(int events) {
    Json recent = Json::array();
    for (int i = 0; i < events; ++i)
        recent.push(Json::object({{"kind", "panel_status_changed"},
                                  {"observedAtUnixMs", 1'766'000'000'000 + i},
                                  {"eventSeq", i},
                                  {"elapsedMs", 0.25 * i},
                                  {"panelStatus", "ready"},
                                  {"title", "is left out"}}));
    return Json::object({{"schemaVersion", "timeline_v1"}, {"recent", std::move(recent)}});
}

// All areas asked, compared with the last time, reduced and written: every 15 seconds of a match.
void checkpoint(benchmark::State& state) {
    const test::TemporaryFolder folder;
    // Eight areas with 128 events each. Every lambda owns its timeline and returns a copy when
    // asked, so that copying is part of the measured pass.
    Snapshots snapshots;
    for (const std::string_view area :
         {"mayhemDeliveryTimeline", "mayhemOcrTimeline", "postgameGenerationTimeline", "gameWindowProcessTimeline",
          "lcuConnectionTimeline", "processPerformance", "webviewProcessFailures", "rendererDiagnosticLimiter"})
        snapshots.add(area, [timeline = long_timeline(128)] { return timeline; });
    SessionArchive archive = SessionArchive::open(folder.path(), {.session_id = "aa"}).value();

    std::vector<double> passes;
    for (auto _ : state) {
        // The pass covers taking the sections, the fingerprint and the write. Time spent waiting
        // for the disk is not in cpu_ms(), though it is in the time that the benchmark itself
        // reports.
        const double before = cpu_ms();
        Json told = Json::object();
        for (const std::string_view section : checkpoint_sections) told.set(section, snapshots.take(section));
        benchmark::DoNotOptimize(checkpoint_idle_fingerprint(told));
        archive.write(told, {.unix_ms = system_clock().unix_ms_u64()}).value();
        passes.push_back(cpu_ms() - before);
    }
    std::ranges::sort(passes);
    state.counters["median_ms"] = passes[passes.size() / 2];
    state.counters["most_ms"] = passes.back();
    // The name of the file follows from the session id "aa" given to open(), so the two have to
    // change together.
    state.counters["bytes"] = static_cast<double>(fs::file_size(folder.path() / "session-aa.json"));
}
BENCHMARK(checkpoint)->Iterations(200)->Unit(benchmark::kMillisecond);

}
}
