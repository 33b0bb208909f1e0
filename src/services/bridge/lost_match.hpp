#pragma once
#include "services/bridge/live_game_session.hpp"

namespace tarnivel::bridge {

// The game that has ended did so in silence: client and game may both have crashed, and the player is on his way back
// into it. It counts as an end only when the client says so, another game begins, or he doesn't come for long.
bool is_lost(const LiveGameSessionView& view);

}
