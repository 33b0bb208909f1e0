#pragma once
#include <optional>
#include "base/core/json.hpp"

namespace tarnivel {

// The match-history service's summary of a game in the shape of the League client's match detail, which every reader
// expects: identities and statistics apart, the teams' counters side by side. What already has that shape stays as it
// is; nothing without players.
std::optional<Json> normalize_sgp_game_summary(const Json& document);

}
