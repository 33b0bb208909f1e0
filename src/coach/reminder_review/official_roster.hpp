#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/live_match.hpp"
#include "coach/reminder_review/reviewed_match.hpp"

namespace tarnivel::coach {

inline constexpr std::size_t players_in_match = 10;

// One of the ten players as the official record numbers them
struct OfficialPlayer {
    std::string champion, name;
    std::string_view team;  // "ORDER" or "CHAOS"
    std::uint64_t id = 0;   // from 1
    bool is_self = false;
};
using OfficialRoster = std::vector<OfficialPlayer>;

// Found by what the recording shows, or, where there is none, by the record alone. Nothing unless all ten are sure, and
// the account's player is the recorded one.
std::optional<OfficialRoster> official_roster(const ReviewedMatch& match, std::string_view account,
                                              const Json& match_detail);

// The name under which the recording has a player
std::string_view recorded_name(const LivePlayer& player);

}
