/*
 * Times parsing, writing and copying the same snapshot text with the program's own Json and with
 * nlohmann::json, and parsing alone with simdjson. Each benchmark ends with count_bytes(), which
 * turns its iterations into a rate, so the results can be compared directly.
 */
#include <benchmark/benchmark.h>
#include <simdjson.h>
#include <nlohmann/json.hpp>
#include "base/core/json.hpp"
#include "game_snapshot.hpp"

// Reading and writing a game's whole state, beside the fastest parser there is (which builds no value that can be
// changed) and the best-known JSON library.
namespace tarnivel {
namespace {

// The snapshot is built once, at the first call, and shared by all the benchmarks here. A call
// inside a timed loop then costs next to nothing, provided an earlier one has built it.
const std::string& text() {
    static const std::string text = game_snapshot();
    return text;
}

void count_bytes(benchmark::State& state) {
    // Counts the size of the input text even for writing and copying, whatever length a writer
    // produces.
    state.SetBytesProcessed(static_cast<std::int64_t>(state.iterations() * text().size()));
}

void json_parse(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(parse_json(text()).value());
    count_bytes(state);
}
void json_parse_nlohmann(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(nlohmann::json::parse(text()));
    count_bytes(state);
}
void json_parse_simdjson_document(benchmark::State& state) {
    // Reused in every iteration, so its buffers are allocated for the first document and then
    // kept. The parsed document lives in the parser and is replaced by the next parse.
    simdjson::dom::parser parser;
    for (auto _ : state) benchmark::DoNotOptimize(parser.parse(text()).value());
    count_bytes(state);
}

void json_write(benchmark::State& state) {
    const Json value = parse_json(text()).value();
    for (auto _ : state) benchmark::DoNotOptimize(value.to_text());
    count_bytes(state);
}
void json_write_nlohmann(benchmark::State& state) {
    const nlohmann::json value = nlohmann::json::parse(text());
    for (auto _ : state) benchmark::DoNotOptimize(value.dump());
    count_bytes(state);
}

void json_copy(benchmark::State& state) {
    const Json value = parse_json(text()).value();
    for (auto _ : state) benchmark::DoNotOptimize(Json(value));
    count_bytes(state);
}
void json_copy_nlohmann(benchmark::State& state) {
    const nlohmann::json value = nlohmann::json::parse(text());
    for (auto _ : state) benchmark::DoNotOptimize(nlohmann::json(value));
    count_bytes(state);
}

BENCHMARK(json_parse);
BENCHMARK(json_parse_nlohmann);
BENCHMARK(json_parse_simdjson_document);
BENCHMARK(json_write);
BENCHMARK(json_write_nlohmann);
BENCHMARK(json_copy);
BENCHMARK(json_copy_nlohmann);

}
}
