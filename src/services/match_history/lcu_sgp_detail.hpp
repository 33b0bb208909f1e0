#pragma once
#include "services/lcu/sgp.hpp"

namespace tarnivel::match_history {

// The match history service's summary of a finished game, as it came. A refused token is the caller's to renew, so it
// doesn't count as a failure of the service.
lcu::SgpResult<> fetch_sgp_game_detail(lcu::ClientLink& link, const Scope& scope, const lcu::SgpAccess& access,
                                       std::int64_t game_id);

}
