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
std::string format_game_clock(double seconds);          // "04:05"
double active_player_move_speed(const Json& snapshot);  // what he can count on: map units a second

bool is_resting(const Json& player);  // dead, at home or on the way there

bool is_classic_match(const Json& snapshot);  // the usual mode on the usual map, and sure of both

// A match on the map that the coach knows, and one of those without ten players
bool advisor_game_supported(const Json& snapshot);
bool is_practice_like_game(const Json& snapshot);

}
