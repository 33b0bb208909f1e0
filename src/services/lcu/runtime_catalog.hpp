#pragma once
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/lcu/client_link.hpp"

// Facts that the client is asked for now and then: its version and queues, and the results of a finished match.
namespace tarnivel::lcu {

// The new record (lcu_runtime_catalog_v1), or null when another client has taken this one's place meanwhile.
Json refresh_lcu_runtime_catalogs(ClientLink& link, const Scope& scope, const LcuConnection& connection);

// Starts reading the results when the phase says that a match is over.
void maybe_capture_end_of_game(ClientLink& link, GamePhase phase);

}
