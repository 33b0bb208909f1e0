#pragma once
#include "base/core/json.hpp"

namespace tarnivel::rooms {

// The cards of all players in a draft, from the player inspector's document; null in a match. Ranked champion select
// hides who plays with him: his friends learn no more there than he may know himself.
Json build_share_players_summary(const Json& inspector);

}
