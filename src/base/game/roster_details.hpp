#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/player_lookup.hpp"

// What the game tells of single players of a match
namespace tarnivel {

bool player_has_smite(const Json& player);
// The one who has Smite, else the one whose position it is; null when that fits nobody, or two. The team is the
// reference, "ORDER" or "CHAOS".
const Json* find_jungler(const Json& snapshot, std::string_view team, OfTeam of);

std::string_view player_role(const Json& player);  // "TOP" … "SUPPORT"; empty where the game doesn't tell

std::optional<double> player_respawn_seconds(const Json& player);  // of the dead
// How many map units an own player walks in a second, by his boots, and what an enemy is trusted with
double assumed_move_speed(const Json& player);
inline constexpr double enemy_move_speed = 390;

}
