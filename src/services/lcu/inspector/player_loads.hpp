#pragma once
#include <optional>
#include <string>
#include "services/bridge/player_inspector.hpp"
#include "services/lcu/client_link.hpp"
#include "services/lcu/sgp.hpp"

namespace tarnivel::lcu {

// Where players' data can come from at the moment.
struct InspectorSources {
    std::optional<SgpAccess> sgp;
    std::optional<LcuConnection> client;
    std::string scope;  // the region, as a part of cache keys

    static InspectorSources current(const bridge::BridgeState& state);
    std::string cache_key(std::string_view puuid, const bridge::InspectorSession& session) const;
};

// One player's profile, ranks and recent games: from the match history services, and from the League client what those
// don't give. Never fails; a player of whom nothing is known has no coverage.
LoadedPlayer load_inspector_player(ClientLink& link, const Scope& scope, const bridge::InspectorSession& session,
                                   const InspectorSources& sources, const std::string& puuid, bool reload);

}
