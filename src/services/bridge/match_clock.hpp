#pragma once
#include <optional>
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::bridge {

// How many seconds the match in play has lasted, by the game's own clock; nothing while that isn't heard
std::optional<double> match_clock(const BridgeState& state);

}
