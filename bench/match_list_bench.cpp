/*
 * Times the first page of a stored match history, completed from details and timelines, and the
 * plain reading of those same documents. The history holds 300 matches, but only the newest 20,
 * which make up the page, get a detail and a timeline. The setup runs once and is shared by both
 * benchmarks. One iteration of either covers 20 matches, so their times can be set side by side.
 */
#include <benchmark/benchmark.h>
#include "match_data_folder.hpp"
#include "services/match_history/local_history.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/match_index.hpp"
#include "support/scored_match.hpp"

// A page of the player's match list, whose rows are completed from stored details and timelines, beside reading and
// decoding these documents once.
namespace tarnivel::match_history {
namespace {

constexpr int list_length = 300, page_length = 20;
// Carries the same p-1 as the puuid in the history, in detail() and in the page request. They must
// change together.
constexpr const char* account = "riot:p-1";

// As many statistics as a real match has for each player
Json detail(int game_id) {
    Json match = scored_match();
    match.set("gameId", game_id);
    // The id doubles as the creation time, so a higher id means a newer match.
    match.set("gameCreation", game_id);
    int n = 0;
    for (Json& participant : match.member("participants").items()) {
        participant.set("puuid", fmt::format("p-{}", ++n));
        Json challenges = Json::object();
        // Dividing by 7.0 gives most of these numbers long decimals, as in 1 * 1 / 7.0 =
        // 0.142857..., so decoding has real fractions to read. The statistics below are whole
        // numbers.
        for (int field = 0; field < 120; ++field) challenges.set(fmt::format("challenge{}", field), n * field / 7.0);
        participant.set("challenges", std::move(challenges));
        for (int field = 0; field < 80; ++field) participant.set(fmt::format("statistic{}", field), n * field);
    }
    return match;
}

// Half an hour: a frame a minute with ten players, and forty events between two frames
Json timeline(int game_id) {
    Json frames = Json::array();
    for (int minute = 0; minute <= 30; ++minute) {
        Json players = Json::object();
        for (int n = 1; n <= 10; ++n) {
            Json champion = Json::object(), damage = Json::object();
            // These counts set the size of each player's frame: 25 champion statistics and 12
            // damage figures, for ten players in each of 31 frames.
            for (int field = 0; field < 25; ++field) champion.set(fmt::format("stat{}", field), minute * n + field);
            for (int field = 0; field < 12; ++field) damage.set(fmt::format("damage{}", field), 100 * minute + field);
            players.set(std::to_string(n),
                        Json::object({{"participantId", n},
                                      {"championStats", std::move(champion)},
                                      {"damageStats", std::move(damage)},
                                      {"totalGold", 500 + 400 * minute + 10 * n},
                                      {"xp", 450 * minute + n},
                                      {"level", 1 + minute / 2},
                                      {"minionsKilled", 7 * minute},
                                      {"position", Json::object({{"x", 500 * n}, {"y", 400 * n}})}}));
        }
        Json events = Json::array();
        for (int event = 0; event < 40; ++event) {
            // At 1.4 seconds apart, the last event comes 39 * 1400 = 54,600 ms after its frame,
            // still before the next one.
            const int time = minute * 60'000 + event * 1'400;
            // One event in each frame is a kill, 9.8 seconds after it. The killer is one of
            // participants 1 to 5 and the victim one of 6 to 10: in game 300 at minute 4, the
            // killer is 1 + 304 % 5 = 5 and the victim 6 + 4 = 10.
            if (event == 7)
                events.push(Json::object({{"type", "CHAMPION_KILL"},
                                          {"timestamp", time},
                                          {"killerId", 1 + (minute + game_id) % 5},
                                          {"victimId", 6 + minute % 5},
                                          {"assistingParticipantIds", Json::array({2, 3})},
                                          {"position", Json::object({{"x", 7000}, {"y", 7000}})}}));
            else
                events.push(Json::object({{"type", "ITEM_PURCHASED"},
                                          {"timestamp", time},
                                          {"itemId", 1000 + event},
                                          {"participantId", 1 + event % 10}}));
        }
        frames.push(Json::object({{"timestamp", minute * 60'000},
                                  {"participantFrames", std::move(players)},
                                  {"events", std::move(events)}}));
    }
    return Json::object({{"frames", std::move(frames)}});
}

class StoredMatches : MatchDataFolder {
public:
    StoredMatches() {
        LocalMatchHistory history{.puuid = "p-1", .source = "sgp", .last_sync_time = 1};
        // Runs downwards so that the newest match stands first in the history.
        for (int id = list_length; id >= 1; --id)
            history.matches.push_back(Json::object({{"gameId", id}, {"gameCreation", id}, {"queueId", 420}}));
        persist_local_history(history).value();
        // Covers ids 300 down to 281. Asking for a longer or later page would need documents for
        // its matches too, or the benchmark would no longer measure completing the rows.
        for (int id = list_length; id > list_length - page_length; --id) {
            match_store::store_canonical_match(account, id, "sgp", detail(id)).value();
            match_store::store_canonical_timeline(account, id, "sgp", timeline(id)).value();
        }
    }
};
// Being a local static, the store is filled once and its folder stays until the program ends,
// however often the benchmarks are run.
void store_matches() { static const StoredMatches stored; }

void match_list_page(benchmark::State& state) {
    store_matches();
    // Asks for page 1 with 20 rows, the ones that have documents.
    for (auto _ : state)
        benchmark::DoNotOptimize(read_cached_local_matches("p-1", {1, page_length}, HistoryRows::completed, 0).value());
}
void match_list_documents_alone(benchmark::State& state) {
    store_matches();
    for (auto _ : state)
        for (int id = list_length; id > list_length - page_length; --id) {
            // The first value() takes the outcome of the read, the second the document found. Both
            // loops must name the ids that StoredMatches filled.
            benchmark::DoNotOptimize(match_store::read_canonical_match(account, id).value().value());
            benchmark::DoNotOptimize(match_store::read_canonical_timeline(account, id).value().value());
        }
}

BENCHMARK(match_list_page)->Unit(benchmark::kMillisecond);
BENCHMARK(match_list_documents_alone)->Unit(benchmark::kMillisecond);

}
}
