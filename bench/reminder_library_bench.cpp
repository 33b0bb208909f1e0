/*
 * Builds a library document with one deck of 200 rules and times how load_reminder_library reads
 * it. The document is made once before the loop, so building it does not count.
 */
#include <benchmark/benchmark.h>
#include "coach/reminders/library/library_loading.hpp"

// What reading a large library costs after each change of it
namespace tarnivel::coach {
namespace {

Json large_library() {
    Json rules = Json::array();
    for (int i = 0; i < 200; ++i) {
        Json rule = parse_json(R"({"text": "", "enabled": true, "cooldownSec": 30, "op": "and", "conditions":
            [{"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"},
             {"kind": "stat", "metric": "level", "value": 6, "team": "my", "position": "self", "compare": "gte"}]})")
                        .value();
        // The rules start from the same text, so they need their own ids, r0 to r199.
        rule.set("id", fmt::format("r{}", i));
        rule.set("text", fmt::format("Reminder number {}.", i));
        rules.push(std::move(rule));
    }
    ReminderLibrary library{.schema_version = std::string(library_v4), .legacy_fingerprint = std::string(64, '0')};
    // This has to be the id of the deck below, or that deck would not be among the applied ones.
    library.applied_deck_ids = {"A"};
    library.decks = {{.id = "A", .name = "A", .rules = std::move(rules)}};
    library.loose_rules = Json::array();
    return reminder_library_json(library);
}

void library_after_a_change(benchmark::State& state) {
    const Json document = large_library();
    for (auto _ : state) benchmark::DoNotOptimize(load_reminder_library(document).value());
}

BENCHMARK(library_after_a_change)->Unit(benchmark::kMicrosecond);

}
}
