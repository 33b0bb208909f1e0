/*
 * Measures how long it takes to list 200 stored matches together with their finished gank
 * profiles, and how long unpacking and hashing their documents takes without the listing. Both
 * benchmarks first call read_matches(), which fills the database once with generated matches,
 * timelines and profiles. The stored key of each profile is computed from the text of the same two
 * documents that are stored beside it.
 */
#include <benchmark/benchmark.h>
#include "base/game/ganks/match_gank_profile.hpp"
#include "match_data_folder.hpp"
#include "services/match_store/canonical_matches.hpp"
#include "services/match_store/gank_profiles.hpp"

// What the page about ganks waits for: 200 matches that were read before, beside decompressing and hashing the same
// documents.
namespace tarnivel::match_store {
namespace {

constexpr int match_count = 200;
constexpr const char* account = "riot:p-1";

// The numbers vary with the game and the player: game 200, participant 10 and field 3 give 2000 %
// 977 + 3 = 49. Ids 1 and 6 are both TOP, one in each team. The match starts without participants,
// so the code relies on member() to supply the entry for the first push.
Json match_of(int game_id) {
    constexpr std::string_view positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json match = Json::object({{"gameId", game_id}, {"mapId", 11}, {"gameDuration", 1800}});
    for (int id = 1; id <= 10; ++id) {
        Json stats = Json::object();
        for (int field = 0; field < 120; ++field)
            stats.set(fmt::format("statistic{}", field), game_id * id % 977 + field);
        match.member("participants")
            .push(Json::object({{"participantId", id},
                                {"puuid", fmt::format("p-{}", id)},
                                {"teamId", id <= 5 ? 100 : 200},
                                {"teamPosition", positions[(id - 1) % 5]},
                                {"stats", std::move(stats)}}));
    }
    return match;
}

// Minutes 0 to 30 make 31 frames, which fits the 1800 seconds of match_of(). The 40 events of a
// frame are a second apart, so the last comes 39 seconds after it and before the next frame.
Json timeline_of(int game_id) {
    Json frames = Json::array();
    for (int minute = 0; minute <= 30; ++minute) {
        Json players = Json::object(), events = Json::array();
        for (int id = 1; id <= 10; ++id)
            players.set(std::to_string(id),
                        Json::object({{"totalGold", 500 + minute * (400 + game_id % 50 + id)},
                                      {"xp", minute * 450 + id},
                                      {"position", Json::object({{"x", 1000 * id + game_id}, {"y", 8000 + minute}})}}));
        for (int event = 0; event < 40; ++event)
            events.push(Json::object({{"type", "ITEM_PURCHASED"},
                                      {"timestamp", minute * 60'000 + event * 1000},
                                      {"participantId", event % 10 + 1},
                                      {"itemId", 1000 + (event * game_id) % 3000}}));
        frames.push(Json::object({{"timestamp", minute * 60'000},
                                  {"participantFrames", std::move(players)},
                                  {"events", std::move(events)}}));
    }
    return Json::object({{"frames", std::move(frames)}});
}

// The base class is constructed first, so its data folder and open database exist before the
// constructor body stores anything.
class ReadMatches : MatchDataFolder {
public:
    ReadMatches() {
        for (int id = 1; id <= match_count; ++id) {
            const Json match = match_of(id), timeline = timeline_of(id);
            store_canonical_match(account, id, "sgp", match).value();
            store_canonical_timeline(account, id, "sgp", timeline).value();
            // The key must come from the same match and timeline as the profile.
            const std::string key = gank_profile_cache_key(match.to_text(), timeline.to_text());
            store_derived_product(account, id,
                                  gank_profile_product(key, build_match_gank_profile(match, timeline).value()))
                .value();
        }
    }
};

// A local static is built at the first call and kept until the program ends, so later calls and
// repeated runs of a benchmark store nothing again.
void read_matches() { static const ReadMatches stored; }

void gank_summary(benchmark::State& state) {
    // Stays outside the loop, so filling the database isn't timed.
    read_matches();
    for (auto _ : state)
        if (list_canonical_match_bundles(account, true, {}).value().profiled.size() != match_count)
            state.SkipWithError("not all matches were read");
}
void gank_summary_hashed_alone(benchmark::State& state) {
    read_matches();
    // The strings own copies of the compressed documents, which keeps the query out of the timed
    // loop. The join leaves out matches without a timeline.
    std::vector<std::pair<std::string, std::string>> blobs;
    open_match_data_hub()
        ->each(
            "SELECT m.data_blob, t.data_blob FROM canonical_matches m JOIN canonical_timelines t USING "
            "(account_key, game_id)",
            {},
            [&](const SqlRow& row) {
                blobs.emplace_back(*row.blob(0), *row.blob(1));
                return true;
            })
        .value();
    for (auto _ : state)
        for (const auto& [match, timeline] : blobs)
            benchmark::DoNotOptimize(gank_profile_cache_key(blob_text(match).value(), blob_text(timeline).value()));
}

BENCHMARK(gank_summary)->Unit(benchmark::kMillisecond);
BENCHMARK(gank_summary_hashed_alone)->Unit(benchmark::kMillisecond);

}
}
