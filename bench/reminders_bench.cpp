#include <benchmark/benchmark.h>
#include "base/core/json.hpp"
#include "coach/context/lcu_cycle.hpp"
#include "coach/reminders/engine/evaluation.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "game_snapshot.hpp"

// What it costs to hold a full library of reminders against a late match, once every second.
namespace tarnivel::coach {
namespace {

constexpr const char* conditions[] = {
    R"([{"kind": "at_time", "value": 2100, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "interval", "value": 90, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "stat", "metric": "level", "value": 16, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "stat", "metric": "lane_return", "value": 15, "team": "enemy", "position": "self", "compare": "lte"}])",
    R"([{"kind": "item", "itemId": 3157, "team": "enemy", "position": "any", "compare": "gte"}])",
    R"([{"kind": "event", "event": "BaronKill", "byTeam": "enemy", "actorFilter": false, "team": "my",
         "position": "self", "compare": "gte"}])",
    R"([{"kind": "objective_spawn", "objective": "dragon", "value": 60, "team": "my", "position": "self",
         "compare": "gte"}])",
    R"([{"kind": "death", "team": "enemy", "position": "JUNGLE", "compare": "gte"},
        {"kind": "before_time", "value": 3000, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "alive_advantage", "value": 2, "team": "my", "position": "self", "compare": "gte"},
        {"kind": "stat", "metric": "gold", "value": 1300, "team": "my", "position": "self", "compare": "gte"}])",
    R"([{"kind": "team_diff", "metric": "item_gold", "value": 2000, "team": "my", "position": "self", "compare": "gte",
         "my": [{"position": "any", "weight": 1}], "enemy": [{"position": "any", "weight": 1}]}])"};

Json full_library() {
    Json rules = Json::array();
    for (int number = 0; number < 200; ++number)
        rules.push(Json::object({{"id", fmt::format("rule-{}", number)},
                                 {"text", fmt::format("Reminder {}: look at {{champion}}", number)},
                                 {"enabled", true},
                                 {"cooldownSec", 30},
                                 {"op", "and"},
                                 {"conditions", parse_json(conditions[number % std::size(conditions)]).value()}}));
    validate_reminder_rules(rules).value();
    return rules;
}

void reminder_pass(benchmark::State& state) {
    constexpr const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json snapshot = parse_json(game_snapshot()).value();
    std::size_t player = 0;
    for (Json& each : snapshot.member("allPlayers").items()) {
        each.set("position", positions[player++ % 5]);
        each.set("riotId", fmt::format("{}#EUW", *std::as_const(each)["summonerName"].as_text()));
    }
    const Json rules = full_library();
    const bridge::BridgeState bridge;
    const LcuCycleResult cycle = run_lcu_cycle(bridge, snapshot);

    ReminderEngineState reminders;
    double game_time = 2000;
    std::uint64_t now_ms = 1'000'000'000;
    std::size_t fired = 0;
    for (auto _ : state) {
        snapshot.member("gameData").set("gameTime", game_time += 1);
        const Json cycles = Json::object(
            {{"gameId", "7"},
             {"available", true},
             {"observedGameTime", game_time},
             {"observedAtMs", now_ms += 1000},
             {"cycles", Json::array({Json::object({{"objective", "dragon"}, {"spawnAtGameTime", 2200.0}})})}});
        fired += evaluate_reminder_rules(reminders, {.snapshot = snapshot,
                                                     .evidence = cycle.context,
                                                     .objective_cycles = cycles,
                                                     .rules = rules,
                                                     .role = "MID",
                                                     .game_id = "7",
                                                     .now_ms = now_ms,
                                                     .is_english = true})
                     .size();
    }
    state.counters["fired"] = static_cast<double>(fired);
}

BENCHMARK(reminder_pass)->Unit(benchmark::kMicrosecond);

}
}
