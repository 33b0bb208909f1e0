#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The part of his health that the player has left; 0 when the game doesn't tell.
double active_player_health(const Json& snapshot, const Json& player);

// Whether the team's jungler is strong enough to fight the other one right now: "jungle_power_context_v1"
Json build_jungle_power_context(const Json& snapshot, const Json& player);

}
