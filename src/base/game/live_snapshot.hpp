#pragma once
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Readers for the document in which the game itself tells a running match.
namespace tarnivel {

// One of the two teams, as the game names them
inline bool is_side(std::string_view team) { return team == "ORDER" || team == "CHAOS"; }

inline constexpr std::size_t team_size = 5;
inline constexpr std::int64_t summoners_rift = 11;  // the map that the coach knows

std::optional<double> snapshot_game_time(const Json& snapshot);  // seconds
std::span<const Json> snapshot_all_players(const Json& snapshot);
std::span<const Json> snapshot_events(const Json& snapshot);
std::string format_game_clock(double seconds);  // "04:05"

bool is_classic_match(const Json& snapshot);  // the usual mode on the usual map, and sure of both

}
