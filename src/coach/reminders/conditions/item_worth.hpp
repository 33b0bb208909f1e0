#pragma once
#include <optional>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// What a player's items cost, without potions and the like. Nothing while one of them isn't known; the evidence tells
// the version of the game, whose prices count.
std::optional<double> player_item_gold(const LivePlayer& player, const Json& evidence);

}
