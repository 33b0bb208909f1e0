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

std::optional<double> player_respawn_seconds(const Json& player);  // of the dead
double boots_speed(const Json& items);                             // what they add to a player's speed

}
