#pragma once
#include "services/bridge/player_inspector.hpp"
#include "services/lcu/client_link.hpp"

// The player inspector: who the others in a lobby, champion select or match are. Pages get its document at once with
// the players that are known, and again when they have been looked up. Nothing happens while nobody looks at it.
namespace tarnivel::lcu {

using bridge::is_player_inspector_active;

// For a lobby or champion select, and for a match. The stored document afterwards; a reload looks everybody up anew.
Json refresh_player_inspector_pregame(ClientLink& link, const Scope& scope, const Json& session);
Json reload_player_inspector_pregame(ClientLink& link, const Scope& scope, const Json& session);
Json refresh_player_inspector_ingame(ClientLink& link, const Scope& scope, const Json& session);
Json reload_player_inspector_ingame(ClientLink& link, const Scope& scope, const Json& session);

// The same for callers who don't wait
void start_inspector_refresh_pregame(ClientLink& link, const Json& session);
void start_inspector_refresh_ingame(ClientLink& link, const Json& session);
void start_inspector_reload_ingame(ClientLink& link, const Json& session);

// Outside a match and a draft: forgets the players and tells the pages.
void clear_player_inspector(ClientLink& link);

// The stored document, or one without players that says where the client is.
Json resolve_inspector_query_stage(const bridge::BridgeState& state);
Json empty_inspector_snapshot(const bridge::BridgeState& state);

void emit_player_inspector_update(ClientLink& link, Json document);

}
