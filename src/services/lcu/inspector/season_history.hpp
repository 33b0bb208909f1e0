#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include "services/lcu/inspector/player_data.hpp"

// How a player has done with each champion in the current ranked season, counted from the match history.
namespace tarnivel::lcu {

struct SeasonScanKey {
    std::string region;
    std::string puuid;
    RankedSeasonContext context;
    auto operator<=>(const SeasonScanKey&) const = default;
};

struct ChampionSeasonStats {
    std::int64_t kills = 0, deaths = 0, assists = 0;
    std::uint32_t games = 0, wins = 0;
    bool kdaIncomplete = false;  // a game lacked a figure
};
using SeasonChampions = std::map<std::int64_t, ChampionSeasonStats>;

std::optional<double> season_kda(const ChampionSeasonStats& stats);

// Takes a history page by page, newest games first. A history that doesn't add up counts as none.
class SeasonScanAccumulator {
public:
    enum class Verdict : std::uint8_t { Continue, Complete, Abort };
    Verdict accumulate_season_page(const Json& games, const SeasonScanKey& key);

    const SeasonChampions& champions() const { return champions_; }
    // After the last page of a history that doesn't reach back to the season's start: it is whole when it agrees with
    // the ranked record.
    bool finishes_history(const std::optional<RankedRecord>& record) const;

private:
    bool count_game(const Json& game, const SeasonScanKey& key);

    std::optional<std::int64_t> last_timestamp_;
    SeasonChampions champions_;
    std::set<std::int64_t> seen_game_ids_;
    RankedRecord counted_;
};

// Nothing stands for a history that couldn't be read, which is worth remembering for a while too.
using SeasonResult = std::shared_ptr<const SeasonChampions>;

class SeasonResultCache {
public:
    std::optional<SeasonResult> get(const SeasonScanKey& key, std::uint64_t now_ms) const;  // no value: a miss
    void put(const SeasonScanKey& key, SeasonResult champions, std::uint64_t now_ms);
    std::size_t size() const { return entries_.size(); }

private:
    struct Entry {
        SeasonResult champions;
        std::uint64_t expires_at_ms = 0;
    };
    std::map<SeasonScanKey, Entry> entries_;
};

Result<Json> decode_season_history_page(std::string body, bool gzipped);

}
