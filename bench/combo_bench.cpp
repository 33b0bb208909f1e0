#include <benchmark/benchmark.h>
#include "coach/combo/test_fight.hpp"

// A question about a kill plays the same combo from many healths, while the player waits for the answer.
namespace tarnivel::coach {
namespace {

void kill_line_of(benchmark::State& state, const char* champion, const char* combo) {
    TestFight fight(champion, combo);
    fight.items({3078, 3071, 3153, 6692, 6676, 3036}).with({280, 60, 170, 16});
    fight.target.target = {.armor = 90, .bonus_armor = 60, .magic_resist = 50, .health = 3200, .bonus_health = 700};
    const ComboFight asked = fight.fight();
    const DamageAtHealth damage = combo_damage(asked, new_combo_scenario(3200));
    int runs = 0;
    for (auto _ : state) {
        const KillLine line = find_kill_line(3200, 1.05, [&](double health) {
            ++runs;
            return damage(health);
        });
        if (line.status != KillLine::Status::found) state.SkipWithError("there is no kill line");
    }
    state.counters["runs"] = benchmark::Counter(runs, benchmark::Counter::kAvgIterations);
}

BENCHMARK_CAPTURE(kill_line_of, darius, "darius", "E W AA Q AA AA AA R")->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(kill_line_of, zed, "zed", "R W E Q AA E AA Q")->Unit(benchmark::kMillisecond);

}
}
