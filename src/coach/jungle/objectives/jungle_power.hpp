#pragma once
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// Whether the team's jungler is strong enough to fight the other one right now: "jungle_power_context_v1"
Json build_jungle_power_context(const LiveMatch& match);

}
