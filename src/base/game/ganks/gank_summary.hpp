#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/ganks/gank_positions.hpp"

// What many matches tell of a player and ganks: where he is caught, and as a jungler where he succeeds
namespace tarnivel {

// A match on Summoner's Rift
bool gank_match_qualifies(const Json& detail);
// None when he didn't play in the match, or when it names him twice
std::optional<std::int64_t> find_account_participant_id(const Json& detail, std::string_view puuid);

class GankGrowthTotals {
public:
    // Counts a match by its profile, the newest first; one that doesn't tell of this participant is left out.
    void add(std::int64_t participant_id, const Json& profile);
    Json summary() const;

private:
    struct Laner {
        std::int64_t matches = 0, deaths = 0;
    };
    struct Jungler {
        std::int64_t matches = 0, early_matches = 0, counters = 0;
        LaneCounts ganks{};
    };
    void add_jungler(const Json& row);
    void add_recent(std::string_view position, const LaneCounts& counts);

    Laner top_, mid_, adc_, support_;
    Jungler jungle_;
    Json::Items recent_;
};

// A profile's row of a participant
bool matches_participant_id(const Json& row, std::int64_t participant_id);

}
