#include <benchmark/benchmark.h>
#include "coach/context/lcu_cycle.hpp"
#include "coach/runtime/status/status_runtime.hpp"
#include "game_snapshot.hpp"

// What a tick of the coach costs over a late match of ten players, without the waits for the game.
namespace tarnivel::coach {
namespace {

Json late_match() {
    constexpr const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json snapshot = parse_json(game_snapshot()).value();
    std::size_t player = 0;
    for (Json& each : snapshot.member("allPlayers").items()) each.set("position", positions[player++ % 5]);
    return snapshot;
}

void lane_picture(benchmark::State& state) {
    const Json snapshot = late_match();
    const bridge::BridgeState bridge;
    for (auto _ : state) benchmark::DoNotOptimize(run_lcu_cycle(bridge, snapshot));
}

void status_judgement(benchmark::State& state) {
    const Json snapshot = late_match();
    const bridge::BridgeState bridge;
    const LcuCycleResult cycle = run_lcu_cycle(bridge, snapshot);
    const TickView tick{snapshot, cycle.context, "JUNGLE", 2000, 1'000'000, "7"};
    const StatusConditions conditions{.in_game = true, .status_lights = true, .requests_are_ready = true};
    CoachLiveState live;
    for (auto _ : state)
        benchmark::DoNotOptimize(judge_status(live, tick, conditions, StatusInputs{.champion_key = "vi"}));
}

BENCHMARK(lane_picture)->Unit(benchmark::kMicrosecond);
BENCHMARK(status_judgement)->Unit(benchmark::kMicrosecond);

}
}
