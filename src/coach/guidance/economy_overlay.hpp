#pragma once
#include <cstdint>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// "economy_overlay_v1": what every player's items are worth, lane by lane, for the economy overlay. Null while it isn't
// known whose side the player is on.
Json build_economy_overlay(const LiveMatch& match, std::uint64_t now_ms);

}
