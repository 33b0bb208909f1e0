#pragma once
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include "base/core/json.hpp"

// What the inspector knows of one player.
namespace tarnivel::lcu {

struct RankedRecord {
    std::uint32_t wins = 0, losses = 0;
    auto operator<=>(const RankedRecord&) const = default;
};

// The ranked queue and season that a player's champion figures are counted in.
struct RankedSeasonContext {
    std::string queueType;  // "RANKED_SOLO_5x5", else "RANKED_FLEX_SR"
    std::string queueTag;   // "q_420"
    std::int64_t queueId = 0;
    std::int64_t seasonId = 0;
    std::int64_t seasonStart = 0, seasonEnd = 0;  // Unix milliseconds
    std::optional<RankedRecord> rankedRecord;
    auto operator<=>(const RankedSeasonContext&) const = default;
};

struct PlayerCoverage {
    bool profile = false, ranked = false, history = false;
    bool any() const { return profile || ranked || history; }
    bool all() const { return profile && ranked && history; }
};

struct PlayerLoadResult {
    Json identity;  // null when unknown
    Json ranked = Json::array();
    std::optional<RankedSeasonContext> rankedSeason;
    Json recentGames = Json::array();
    Json aggregate;
    std::string_view source = "unavailable";  // "sgp", "lcu", "mixed"
    std::uint64_t fetchedAt = 0;
    PlayerCoverage coverage;
    bool superseded = false;  // the inspector had moved on: says nothing about the player
};
using LoadedPlayer = std::shared_ptr<const PlayerLoadResult>;

LoadedPlayer superseded_player_result(std::uint64_t now_ms);

Json build_player_identity(const Json& profile);  // null without a name
// The rows of the ranked queues that the inspector shows: solo and flexible teams
Json ranked_queue_entries(const Json& ranked_stats);
std::optional<RankedSeasonContext> resolve_ranked_season_context(const Json& ranked_stats);

// The last players that were looked up, for three minutes; those of whom nothing was found for 15 seconds.
class PlayerResultCache {
public:
    LoadedPlayer get(const std::string& key, std::uint64_t now_ms);  // or nothing
    void put(const std::string& key, LoadedPlayer result, std::uint64_t now_ms);
    void remove(const std::string& key) { entries_.erase(key); }
    std::size_t size() const { return entries_.size(); }

private:
    struct Entry {
        LoadedPlayer result;
        std::uint64_t expires_at_ms = 0;
        std::uint64_t last_access = 0;
    };
    std::map<std::string, Entry> entries_;
    std::uint64_t accesses_ = 0;
};

}
