#pragma once
#include "base/core/json.hpp"

namespace tarnivel::coach {

// How the player and his lane opponent stand, for lessons that depend on it: {gameTime, level, dead, respawnSeconds,
// selfKeystone, selfSummonerSpells}, and the same of the opponent, each null while he isn't known. Spells are ids. Null
// as a whole without the player's level.
Json build_mainline_teaching_signal(const Json& snapshot, double game_time, const Json& player, const Json* opponent);

// The same as the game tells it: the opponent is the only one whom it has in the player's position.
Json teaching_signal_for_snapshot(const Json& snapshot, double game_time);

}
