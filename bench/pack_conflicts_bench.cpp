/*
 * Fills a library with ten decks of made-up reminders, checks once that it is valid, and then
 * times the search for conflicts over all ten decks in one request. The benchmark's argument is
 * the number of reminders, dealt out to the decks in turn, so 1000 gives each deck 100. Making the
 * library isn't timed.
 */
#include <benchmark/benchmark.h>
#include "coach/reminders/library/conflict_list.hpp"
#include "coach/reminders/library/library_check.hpp"

// A page asks anew after each change which reminders get into each other's way.
namespace tarnivel::coach {
namespace {

// The lists have 8, 10 and 9 entries, so the words come back after 360 numbers: 0 and 360 both
// give "Ward the river before the wave crashes". The number at the end still tells them apart.
constexpr const char *verbs[] = {"Ward", "Clear", "Watch", "Take", "Leave", "Contest", "Give up", "Ping"},
                     *places[] = {"the river",       "the enemy jungle", "the top lane", "the bottom lane",
                                  "their blue buff", "our red buff",     "the tribush",  "the mid lane",
                                  "the dragon pit",  "the baron pit"},
                     *reasons[] = {"before the wave crashes", "when your cooldowns are ready",
                                   "if their jungler shows",  "after your recall",
                                   "with two allies",         "while they are dead",
                                   "before your lane pushes", "as soon as you can",
                                   "with your support"};

// Each says something else, and few come at the same second.
Json reminder(int number) {
    const std::size_t n = static_cast<std::size_t>(number);
    Json condition = parse_json(R"({"team": "my", "position": "self", "compare": "gte"})").value();
    if (number % 3 == 0) {
        condition.set("kind", "stat");
        condition.set("metric", "creepScore");
    } else {
        condition.set("kind", "at_time");
    }
    // Numbers 1 and 2 wait for the times 64 and 68; number 3 puts its 72 on the creep score
    // instead, so the times lie 4 or 8 apart.
    condition.set("value", 60 + 4 * number);
    return Json::object({{"id", fmt::format("r{}", number)},
                         {"text", fmt::format("{} {} {} {}.", verbs[n % std::size(verbs)],
                                              places[n % std::size(places)], reasons[n % std::size(reasons)], number)},
                         {"enabled", true},
                         {"cooldownSec", 30},
                         {"op", "and"},
                         {"origin", fmt::format("plaza:{}@1", number % 10)},
                         {"conditions", Json::array({std::move(condition)})}});
}

void pack_conflicts(benchmark::State& state) {
    ReminderLibrary library{.schema_version = std::string(library_v4), .legacy_fingerprint = std::string(64, '0')};
    library.loose_rules = Json::array();
    Json request = Json::object({{"deckIds", Json::array()}});
    for (int plan = 0; plan < 10; ++plan) {
        Deck deck{.id = fmt::format("d{}", plan), .name = "Plan", .rules = Json::array()};
        // Deck 3 takes 3, 13, 23 and so on. The origin is made from number % 10, so it is the same
        // within a deck.
        for (int number = plan; number < state.range(0); number += 10) deck.rules.push(reminder(number));
        // Decks 0 and 6 are for Garen, 3 and 9 for Ahri; the other six name no champion.
        if (plan % 3 == 0) deck.champion_key = plan % 2 ? "Ahri" : "Garen";
        request.member("deckIds").push(deck.id);
        library.decks.push_back(std::move(deck));
    }
    // After an error the loop below makes no pass, so an invalid library yields no time.
    if (const auto valid = validate_reminder_library(library); !valid)
        state.SkipWithError(valid.error().text().c_str());
    for (auto _ : state) benchmark::DoNotOptimize(find_deck_conflicts(library, request, {}).value());
}

BENCHMARK(pack_conflicts)->Arg(1000)->Arg(2000)->Unit(benchmark::kMillisecond);

}
}
