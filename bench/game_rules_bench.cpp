/*
 * Measures loading a library of 200 reminders in three ways: reading the document outright, asking
 * for a game's rules when nothing has changed, and asking after the cache was emptied. The last
 * two go through load_game_reminder_rules() with a Player, whose settings hold the library and
 * whose bridge says that game 7001 is in progress. Comparing them shows what the cache saves in a
 * tick.
 */
#include <benchmark/benchmark.h>
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/library/library_loading.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/settings.hpp"

// Every tick asks which reminders are in force, so a large library may cost something only when it has changed.
namespace tarnivel::coach {
namespace {

Json large_library() {
    Json rules = Json::array();
    for (int number = 0; number < 200; ++number) {
        // The rule is changed in place inside the array. The reference is used before the next
        // push(), which may move the elements.
        Json& rule = rules.push(parse_json(R"({"enabled": true, "cooldownSec": 30, "op": "and", "conditions":
            [{"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"}]})")
                                    .value());
        rule.set("id", fmt::format("r{}", number));
        rule.set("text", fmt::format("Reminder number {}.", number));
    }
    // The applied deck is named by the id given to it in decks, so the two strings must stay
    // equal.
    return Json::object(
        {{"schemaVersion", "coach_reminder_library_v4"},
         {"legacyFingerprint", std::string(64, '0')},
         {"revision", 1},
         {"executionEpoch", 0},
         {"appliedDeckIds", Json::array({"deck"})},
         {"decks", Json::array({Json::object({{"id", "deck"}, {"name", "Deck"}, {"rules", std::move(rules)}})})},
         {"looseRules", Json::array()}});
}

struct Player {
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge;
    settings::Settings settings{
        "", settings::SettingsDocument(Json::object(
                {{"authSession", Json::object({{"token", "t"}})}, {"coachReminderLibraryV4", large_library()}}))};
    TaskPool tasks;
    const bridge::ServiceContext context{application, bridge, settings, tasks};

    Player() {
        // The library's cache lives in this ReminderRuntime; rules_after_a_change reaches it
        // through the same registry to empty it.
        application.managed().manage(std::make_shared<ReminderRuntime>());
        const auto inner = bridge.inner.lock();
        inner->raw_gameflow_phase = "InProgress";
        inner->gameflow_game_id = 7001;
    }
};

void reading_of_the_library(benchmark::State& state) {
    const Json document = large_library();
    for (auto _ : state) benchmark::DoNotOptimize(load_reminder_library(document).value());
}

void rules_of_a_tick(benchmark::State& state) {
    const Player player;
    // This check also loads the rules once, so the loop measures repeated calls and not the first
    // one.
    if (load_game_reminder_rules(player.context)->size() != 200) state.SkipWithError("the rules don't load");
    for (auto _ : state) benchmark::DoNotOptimize(load_game_reminder_rules(player.context));
}

void rules_after_a_change(benchmark::State& state) {
    Player player;
    // The cache is emptied within the measured time, so that small cost is counted with the
    // reload.
    for (auto _ : state) {
        *player.application.managed().get<ReminderRuntime>().library_cache.lock() = {};
        benchmark::DoNotOptimize(load_game_reminder_rules(player.context));
    }
}

BENCHMARK(reading_of_the_library)->Unit(benchmark::kMicrosecond);
BENCHMARK(rules_of_a_tick)->Unit(benchmark::kMicrosecond);
BENCHMARK(rules_after_a_change)->Unit(benchmark::kMicrosecond);

}
}
