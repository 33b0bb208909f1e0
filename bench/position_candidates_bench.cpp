/*
 * Makes one match of 40 minutes, with ten players seen on the minimap in 1200 samples, and keeps
 * it for both benchmarks. The first builds the position document from the match's timeline and
 * samples; the second parses the text of that same result, which is the measure to hold the first
 * against.
 */
#include <benchmark/benchmark.h>
#include <array>
#include "commands/postgame/records/position_candidates.hpp"
#include "commands/postgame/reviewed_match.hpp"

// Where everybody was in each second of a long match, beside parsing the same document: it may take three times as
// long.
namespace tarnivel::commands {
namespace {

// The samples are 2000 ms apart, so 1200 of them fill 2400 s, the 40 minutes of the timeline.
// Change both numbers together.
constexpr int minutes = 40, samples = 1200;
// The place in the list plus one is the participant's number: ahri is 3, the player in focus
// below.
constexpr std::array champions{"garen",  "vi",     "ahri",   "jinx",    "thresh",
                               "darius", "leesin", "syndra", "caitlyn", "nautilus"};

// All ten walk around, far enough from each other to be told apart.
Json minimap_points(int sample, const std::string& frame) {
    // In one sample all ten share the same y and stand 1300.5 apart in x, from 500 to 12204.5.
    // From sample to sample y grows by 10, up to 12490 in the last.
    Json points = Json::array();
    for (std::size_t player = 0; player < champions.size(); ++player)
        points.push(Json::object({{"champion", champions[player]},
                                  {"participant_id", player + 1},
                                  {"x", 500 + 1300.5 * static_cast<double>(player)},
                                  {"y", 500 + 10 * sample},
                                  {"confidence", 0.9},
                                  {"xy_valid", true},
                                  {"source_frame_id", frame}}));
    return points;
}

struct LongMatch {
    // The text comes last, because build() reads both the timeline and the block.
    LongMatch() {
        const Json payload = test::reviewed_match(
            test::client_timeline(minutes,
                                  {{600'000, test::champion_kill(6, 1)}, {900'000, test::champion_kill(7, 4)}}),
            60.0 * minutes);
        timeline = payload["postgame_authority"]["coach_timeline_v1"];
        Json list = Json::array();
        for (int i = 0; i < samples; ++i) {
            // The observation and its points carry the same frame id, which ties the points to a
            // picture marked as usable.
            const std::string frame = std::to_string(i);
            Json players = Json::array();
            for (int id = 1; id <= 10; ++id) players.push(Json::object({{"participant_id", id}, {"is_dead", false}}));
            list.push(
                Json::object({{"time_ms", 2000 * i},
                              {"self_state", Json::object({{"participant_id", 3}})},
                              {"players", std::move(players)},
                              {"visual_observation", Json::object({{"source_frame_id", frame}, {"usable", true}})},
                              {"minimap_points", minimap_points(i, frame)}}));
        }
        block = Json::object({{"game_id", 7001}, {"focus_participant_id", 3}, {"samples", std::move(list)}});
        text = build().to_text();
    }
    Json build() const { return build_position_candidates(timeline, block, 7001); }

    Json timeline, block;
    std::string text;
};

// Made at the first call, which both benchmarks do before their timed loop, and then shared.
const LongMatch& long_match() {
    static const LongMatch one;
    return one;
}

void position_candidates(benchmark::State& state) {
    const LongMatch& match = long_match();
    for (auto _ : state) benchmark::DoNotOptimize(match.build());
    state.counters["MB"] = static_cast<double>(match.text.size()) / 1e6;
}
void position_candidates_parsed_alone(benchmark::State& state) {
    const LongMatch& match = long_match();
    for (auto _ : state) benchmark::DoNotOptimize(parse_json(match.text));
}

BENCHMARK(position_candidates)->Unit(benchmark::kMillisecond);
BENCHMARK(position_candidates_parsed_alone)->Unit(benchmark::kMillisecond);

}
}
