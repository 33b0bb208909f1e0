#pragma once
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// False for a status that would only tell the player to look after himself, while nothing says that now is the moment.
bool passive_supply_allows(const Json& status, const LiveMatch& match, MatchRole role);

}
