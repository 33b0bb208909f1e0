#pragma once
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::lcu {

// For a program that meets a match of the Mayhem mode when it runs already: what champion select would have told about
// the champions of player and allies. Changes nothing when that is known, or can't be found out yet.
void refresh_mayhem_ingame_context(bridge::BridgeState& state);

}
