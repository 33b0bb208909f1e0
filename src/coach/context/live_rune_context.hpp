#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Everybody's runes as the game tells them: all players, and both teams by role. The sides need the local player's
// team.
Json build_live_rune_context(const Json& snapshot, const Json& local_player);

}
