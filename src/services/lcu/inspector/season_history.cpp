/*
 * Counts a player's ranked games by champion from pages of match history and keeps the results for
 * a while. The count is all or nothing: a game that is out of order, repeated, of another queue or
 * without the player ends it, because a partial count would look like a true one. The accumulator
 * carries its state from page to page, so one object serves one player and one scan. The cache has
 * no lock of its own; its users must guard it.
 */
#include "services/lcu/inspector/season_history.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "services/lcu/inspector/recent_games.hpp"

namespace tarnivel::lcu {

namespace {

// Ten minutes for a history that was read, 45 seconds for one that wasn't, so that a failure is
// tried again sooner.
constexpr std::uint64_t kept_ms = 600'000, kept_without_data_ms = 45'000;
constexpr std::size_t kept_results = 128;
constexpr std::size_t page_limit = 16 << 20;

std::optional<std::int64_t> start_time(const Json& game) {
    const auto started = game["gameStartTimestamp"].as_i64();
    return started ? started : game["gameCreation"].as_i64();
}

// A missing figure becomes -1. One negative figure leaves out all three of the game and marks the
// champion for good, while the game still counts in games and wins.
void add_figures(ChampionSeasonStats& stats, const Json& participant) {
    auto figure = [&](std::string_view key) { return participant_stat(participant, key).as_i64().value_or(-1); };
    const std::int64_t kills = figure("kills"), deaths = figure("deaths"), assists = figure("assists");
    if (std::min({kills, deaths, assists}) < 0) {
        stats.kdaIncomplete = true;
        return;
    }
    stats.kills = saturating_add(stats.kills, kills);
    stats.deaths = saturating_add(stats.deaths, deaths);
    stats.assists = saturating_add(stats.assists, assists);
}

}

// Without deaths the divisor is 1: 5 kills, 7 assists and 0 deaths give 12. One incomplete game is
// enough for no value at all.
std::optional<double> season_kda(const ChampionSeasonStats& stats) {
    if (stats.games == 0 || stats.kdaIncomplete) return {};
    return static_cast<double>(saturating_add(stats.kills, stats.assists)) /
           static_cast<double>(std::max<std::int64_t>(stats.deaths, 1));
}

SeasonScanAccumulator::Verdict SeasonScanAccumulator::accumulate_season_page(const Json& games,
                                                                             const SeasonScanKey& key) {
    const RankedSeasonContext& season = key.context;
    Verdict verdict = Verdict::Continue;
    for (const Json& entry : games.items()) {
        const MatchGameView game = match_game_view(entry);
        const std::int64_t time = start_time(*game).value_or(0);
        // Times may repeat but never rise, also from one page to the next, since the last time is
        // a member. A game without a usable time has 0 here and aborts.
        if (time <= 0 || time >= season.seasonEnd || (*game)["queueId"].as_i64() != season.queueId ||
            time > last_timestamp_.value_or(time))
            return Verdict::Abort;
        last_timestamp_ = time;
        // The loop goes on after this, so a bad game further down the page can still abort.
        if (time < season.seasonStart)
            verdict = Verdict::Complete;
        else if (!count_game(*game, key))
            return Verdict::Abort;
    }
    return verdict;
}

bool SeasonScanAccumulator::count_game(const Json& game, const SeasonScanKey& key) {
    const std::int64_t id = game["gameId"].as_i64().value_or(0);
    // Should a new game shift the list between two requests, the next page repeats one already
    // seen, and the count ends here.
    if (id <= 0 || !seen_game_ids_.insert(id).second) return false;
    const Json* participant = find_participant(game, key.puuid);
    if (!participant) return false;
    // Such a game is valid but enters neither the champion's figures nor the wins and losses
    // compared with the ranked record.
    if (participant_stat(*participant, "gameEndedInEarlySurrender").as_bool() == true) return true;

    const std::int64_t champion = participant_stat(*participant, "championId").as_i64().value_or(0);
    const Outcome outcome = participant_outcome(*participant);
    if (champion <= 0 || outcome == Outcome::unknown) return false;
    const bool won = outcome == Outcome::win;
    // Counts over all champions, unlike the figures below.
    ++(won ? counted_.wins : counted_.losses);
    ChampionSeasonStats& stats = champions_[champion];
    ++stats.games;
    stats.wins += won;
    add_figures(stats, *participant);
    return true;
}

bool SeasonScanAccumulator::finishes_history(const std::optional<RankedRecord>& record) const {
    return record == counted_;
}

std::optional<SeasonResult> SeasonResultCache::get(const SeasonScanKey& key, std::uint64_t now_ms) const {
    const auto found = entries_.find(key);
    if (found == entries_.end() || found->second.expires_at_ms <= now_ms) return {};
    return found->second.champions;
}

void SeasonResultCache::put(const SeasonScanKey& key, SeasonResult champions, std::uint64_t now_ms) {
    std::erase_if(entries_, [&](const auto& one) { return one.second.expires_at_ms <= now_ms; });
    // Makes room by dropping the first entry in key order, which isn't necessarily the oldest.
    // Replacing a key that is present needs no room.
    if (entries_.size() >= kept_results && !entries_.contains(key)) entries_.erase(entries_.begin());
    const std::uint64_t kept = champions ? kept_ms : kept_without_data_ms;
    entries_.insert_or_assign(key, Entry{std::move(champions), now_ms + kept});
}

// The limit applies while unpacking, so a small body can't grow past 16 MiB in memory.
Result<Json> decode_season_history_page(std::string body, bool gzipped) {
    if (gzipped) {
        auto unpacked = gunzip(body, page_limit);
        if (!unpacked)
            return fail(unpacked.error().cause() == "too_large" ? "season history page exceeds decode limit"
                                                                : "invalid compressed season history");
        body = *std::move(unpacked);
    }
    return parse_json(body);
}

}
