#pragma once
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// Everybody's runes as the game tells them: all players, and both teams by role. The sides need the player's team.
Json build_live_rune_context(const LiveMatch& match);

}
