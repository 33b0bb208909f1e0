/*
 * Times reading one match summary and the whole list of 1000 from the database, and decoding the
 * same list from blobs already in memory. The first benchmark to run fills the database, and the
 * others use what it stored. Subtracting the decoding time from that of the list shows roughly
 * what the database adds.
 */
#include <benchmark/benchmark.h>
#include "match_data_folder.hpp"
#include "services/match_store/match_index.hpp"

// The stored match list, beside what decompressing and parsing the same matches takes: the database should add little.
namespace tarnivel::match_store {
namespace {

constexpr int match_count = 1000;
constexpr const char* account = "riot:p-1";

Json summary(int game_id) {
    Json players = Json::array();
    for (int player = 1; player <= 10; ++player) {
        Json stats = Json::object();
        // Sixty numbers for each of ten players set the size of a summary. Game 500, player 2 and
        // field 5 give 1000 % 977 + 5 = 28.
        for (int field = 0; field < 60; ++field)
            stats.set(fmt::format("statistic{}", field), game_id * player % 977 + field);
        players.push(Json::object({{"participantId", player}, {"stats", std::move(stats)}}));
    }
    return Json::object({{"gameId", game_id}, {"gameCreation", game_id}, {"participants", std::move(players)}});
}

class StoredMatches : MatchDataFolder {
public:
    StoredMatches() {
        Json matches = Json::array();
        for (int id = 1; id <= match_count; ++id) matches.push(summary(id));
        // All the matches are handed over as one page, in a single call.
        store_match_history_page(account, Json::object({{"matches", std::move(matches)}})).value();
    }
};

void store_matches() { static const StoredMatches stored; }

void match_store_one_summary(benchmark::State& state) {
    store_matches();
    for (auto _ : state) benchmark::DoNotOptimize(read_match_summary(account, 500).value().value());
}
void match_store_list(benchmark::State& state) {
    store_matches();
    for (auto _ : state) benchmark::DoNotOptimize(read_local_match_index(account).value().value());
}
void match_store_list_decoded_alone(benchmark::State& state) {
    store_matches();
    // Copied out before the timing starts, so the loop below decodes without any query.
    std::vector<std::string> blobs;
    open_match_data_hub()
        ->each("SELECT summary_blob FROM match_index", {},
               [&](const SqlRow& row) {
                   blobs.push_back(*row.blob(0));
                   return true;
               })
        .value();
    for (auto _ : state) {
        // Made anew in each iteration, so freeing the decoded matches is timed as well.
        Json::Items matches;
        for (const std::string& blob : blobs) matches.push_back(decode_blob(blob).value());
        benchmark::DoNotOptimize(matches);
    }
}

BENCHMARK(match_store_one_summary)->Unit(benchmark::kMillisecond);
BENCHMARK(match_store_list)->Unit(benchmark::kMillisecond);
BENCHMARK(match_store_list_decoded_alone)->Unit(benchmark::kMillisecond);

}
}
