#pragma once
#include <span>
#include <string_view>
#include "base/core/json.hpp"

// How the game's events speak of players
namespace tarnivel {

// The one player whom a name denotes, with or without the tag; none when it fits several.
const Json* find_player_by_name(std::string_view name, std::span<const Json> roster);
// What kills and isn't a player: a turret, a minion, a monster, or nobody
bool names_no_player(std::string_view name);

}
