#pragma once
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// How the player and his lane opponent stand, for lessons that depend on it: {gameTime, level, dead, respawnSeconds,
// selfKeystone, selfSummonerSpells}, and the same of the opponent, each null while he isn't known. Spells are ids. Null
// as a whole without the player's level.
Json build_mainline_teaching_signal(const LiveMatch& match, double game_time);
Json build_mainline_teaching_signal(const LiveMatch& match, double game_time, const LivePlayer* opponent);

}
