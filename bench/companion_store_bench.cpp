#include <benchmark/benchmark.h>
#include <algorithm>
#include <thread>
#include "services/companion/screen_store.hpp"
#include "support/display.hpp"

// The companion's record is asked for by windows that the player is looking at, while the machine, its windows and its
// screen are looked at for the same record. Nobody may have to wait for that.
namespace tarnivel::companion {
namespace {

void look_without_pause(TaskPool& tasks, RuntimeStore& store) {
    const auto again_and_again = [&](std::string name, auto look) {
        tasks.start(std::move(name), [&store, look](const Scope& scope) {
            while (!scope.stopping()) look(store);
        });
    };
    again_and_again("presence", [](RuntimeStore& seen) { store_presence_refresh(seen, PresenceSight(), "bench"); });
    again_and_again("windows", [](RuntimeStore& seen) { store_window_catalog_refresh(seen, "bench"); });
    again_and_again("pictures", [](RuntimeStore& seen) {
        store_main_screen_set_visual_sampling(seen, true, {}, "bench");  // the next is due at once
        store_main_screen_visual_sample_tick(seen, ScreenCamera(), "bench");
    });
}

// The median of single operations: what a page usually waits for.
void companion_record(benchmark::State& state) {
    const test::Display display(1920, 1080);
    setenv("DISPLAY", display.name().c_str(), 1);
    Clock& clock = system_clock();
    TaskPool tasks(clock);
    RuntimeStore store(clock);
    store_main_screen_configure_source(store, ScreenCamera(), {.id = "x", .type = ScreenSourceType::primary_display},
                                       {}, "bench");
    if (state.range(0) != 0) look_without_pause(tasks, store);

    std::vector<double> times;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        store_availability_tick(store, Json());
        if (state.range(1) != 0) benchmark::DoNotOptimize(store.to_json());
        times.push_back(std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count());
    }
    tasks.stop_all();
    std::ranges::sort(times);
    state.counters["median_us"] = times[times.size() / 2];
    state.counters["slowest_in_100_us"] = times[times.size() * 99 / 100];
}

BENCHMARK(companion_record)
    ->ArgNames({"looking", "with_answer"})
    ->ArgsProduct({{0, 1}, {0, 1}})
    ->Unit(benchmark::kMicrosecond)
    ->UseRealTime();

}
}
