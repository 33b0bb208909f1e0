/*
 * Reads profile and ranked JSON into the identity, queue rows and season window of a player
 * result, and keeps finished results for a limited time. The readers accept several spellings or
 * layouts of a field and answer with null, an empty array or nullopt when there is nothing to
 * read. The cache has no clock and no lock of its own: callers pass the time and must serialize
 * access. It shares const results by pointer, so a result that was evicted stays valid for whoever
 * still holds it.
 */
#include "services/lcu/inspector/player_data.hpp"
#include <algorithm>
#include <array>
#include <limits>
#include "base/core/text.hpp"
#include "services/lcu/inspector/recent_games.hpp"

namespace tarnivel::lcu {

namespace {

constexpr std::uint64_t kept_ms = 180'000, kept_without_data_ms = 15'000;
constexpr std::size_t kept_players = 128;

struct RankedQueue {
    std::string_view type, tag;
    std::int64_t id;
};
// The order is a preference: resolve_ranked_season_context takes the first queue that has an
// entry. The size is also the row limit of ranked_queue_entries.
constexpr std::array<RankedQueue, 2> ranked_queues{
    {{"RANKED_SOLO_5x5", "q_420", 420}, {"RANKED_FLEX_SR", "q_440", 440}}};

// Borrows from the ranked stats, so it must not outlive that JSON.
struct NamedEntry {
    const Json* entry;
    std::string_view name;  // of the queue that it was listed under
};

// The two layouts are not merged: a single entry in queues is enough to ignore queueMap. Entries
// of the array get an empty name, those of the map their key.
std::vector<NamedEntry> listed_queues(const Json& ranked_stats) {
    std::vector<NamedEntry> entries;
    for (const Json& entry : ranked_stats["queues"].items()) entries.push_back({&entry, ""});
    if (!entries.empty()) return entries;
    for (const auto& [name, entry] : ranked_stats["queueMap"].members()) entries.push_back({&entry, name});
    return entries;
}

// Keeps the order of the entries. Other queues are skipped without using up the limit: with a
// limit of 2, an unlisted queue followed by solo and flex still gives two rows.
Json ranked_queue_rows(const std::vector<NamedEntry>& entries, std::size_t limit) {
    Json rows = Json::array();
    for (const auto& [entry, name] : entries) {
        if (rows.size() >= limit) break;
        std::string_view type = first_nonempty_text(*entry, {"queueType"});
        if (type.empty()) type = name;
        if (std::ranges::find(ranked_queues, type, &RankedQueue::type) == ranked_queues.end()) continue;
        rows.push(Json::object({{"queueType", type},
                                {"tier", first_nonempty_text(*entry, {"tier", "ratedTier"})},
                                {"division", first_nonempty_text(*entry, {"rank", "division"})},
                                {"leaguePoints", json_i64_or_text((*entry)["leaguePoints"])},
                                {"wins", json_i64_or_text((*entry)["wins"])},
                                {"losses", json_i64_or_text((*entry)["losses"])}}));
    }
    return rows;
}

// Prefers queues over queueMap as listed_queues does, so a filled array without this type gives
// nullptr even if the map has it. The pointer leads into ranked_stats.
const Json* queue_entry(const Json& ranked_stats, std::string_view type) {
    const auto queues = ranked_stats["queues"].items();
    if (queues.empty()) return ranked_stats["queueMap"].find(type);
    const auto found =
        std::ranges::find_if(queues, [&](const Json& one) { return one["queueType"].as_text() == type; });
    return found == queues.end() ? nullptr : &*found;
}

// Needs both counts: 12 wins without a readable losses field give nullopt, not a record of 12 to
// 0.
std::optional<RankedRecord> ranked_record(const Json& entry) {
    auto count = [&](std::string_view key) -> std::optional<std::uint32_t> {
        const auto value = json_i64_or_text(entry[key]);
        // Tested while still 64 bits wide, because the cast would wrap and turn -1 into
        // 4294967295.
        if (!value || *value < 0 || *value > std::numeric_limits<std::uint32_t>::max()) return {};
        return static_cast<std::uint32_t>(*value);
    };
    const auto wins = count("wins"), losses = count("losses");
    if (!wins || !losses) return {};
    return RankedRecord{*wins, *losses};
}

}

LoadedPlayer superseded_player_result(std::uint64_t now_ms) {
    return std::make_shared<PlayerLoadResult>(
        PlayerLoadResult{.aggregate = aggregate_recent_games(Json::array()), .fetchedAt = now_ms, .superseded = true});
}

Json build_player_identity(const Json& profile) {
    const std::string_view name = first_nonempty_text(profile, {"gameName", "name", "displayName"});
    if (name.empty()) return {};
    // A readable summonerLevel wins even when it is 0; level stands in only when there is none.
    const auto level = json_i64_or_text(profile["summonerLevel"]);
    return Json::object({{"gameName", name},
                         {"tagLine", first_nonempty_text(profile, {"tagLine", "riotIdTagline"})},
                         {"profileIconId", lenient_i64(profile["profileIconId"])},
                         {"summonerLevel", level ? *level : lenient_i64(profile["level"])}});
}

Json ranked_queue_entries(const Json& ranked_stats) {
    return ranked_queue_rows(listed_queues(ranked_stats), ranked_queues.size());
}

// The first queue with an entry decides alone. If solo has an entry but no valid season, the
// answer is nullopt and flex is not tried.
std::optional<RankedSeasonContext> resolve_ranked_season_context(const Json& ranked_stats) {
    for (const RankedQueue& queue : ranked_queues) {
        const Json* entry = queue_entry(ranked_stats, queue.type);
        if (!entry) continue;
        const Json& season = ranked_stats["seasons"][queue.type];
        const RankedSeasonContext context{.queueType = std::string(queue.type),
                                          .queueTag = std::string(queue.tag),
                                          .queueId = queue.id,
                                          .seasonId = lenient_i64(season["currentSeasonId"]),
                                          .seasonStart = lenient_i64(season["currentSeasonStart"]),
                                          .seasonEnd = lenient_i64(season["currentSeasonEnd"]),
                                          .rankedRecord = ranked_record(*entry)};
        if (context.seasonId <= 0 || context.seasonStart <= 0 || context.seasonEnd <= context.seasonStart) return {};
        return context;
    }
    return {};
}

LoadedPlayer PlayerResultCache::get(const std::string& key, std::uint64_t now_ms) {
    const auto found = entries_.find(key);
    if (found == entries_.end()) return {};
    // The end is exclusive: a result put at 1000 for 180000 ms is still found at 180999, but not
    // at 181000.
    if (found->second.expires_at_ms <= now_ms) {
        entries_.erase(found);
        return {};
    }
    // Reading protects an entry from eviction but does not prolong its life.
    found->second.last_access = ++accesses_;
    return found->second.result;
}

void PlayerResultCache::put(const std::string& key, LoadedPlayer result, std::uint64_t now_ms) {
    // The result must not be null, and it has to be read here, before it is moved into the entry.
    const std::uint64_t kept = result->coverage.any() ? kept_ms : kept_without_data_ms;
    entries_.insert_or_assign(key, Entry{std::move(result), now_ms + kept, ++accesses_});
    // The new entry has the highest access number, so it is never the one evicted here. Expired
    // entries that nobody asked for still take up a place until their turn comes.
    while (entries_.size() > kept_players)
        entries_.erase(std::ranges::min_element(entries_, {}, [](const auto& one) { return one.second.last_access; }));
}

}
