#pragma once
#include "services/bridge/bridge_state.hpp"
#include "services/lcu/client_link.hpp"

// The player inspector: who the others in a lobby, champion select or match are.
namespace tarnivel::lcu {

bool is_player_inspector_active(const bridge::BridgeState& state);

// Nothing happens while nobody looks at the inspector.
void start_inspector_refresh_pregame(ClientLink& link, const Json& session);
void start_inspector_refresh_ingame(ClientLink& link, const Json& session);
void start_inspector_reload_ingame(ClientLink& link, const Json& session);  // also what it has already

// Outside a match and a draft: forgets the players and tells the pages.
void clear_player_inspector(ClientLink& link);

}
