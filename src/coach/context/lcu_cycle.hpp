#pragma once
#include "base/game/live_match.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The match as a tick takes it: what the game tells, with what the League client and the user know of the lanes
struct LcuCycleResult {
    LiveMatch match;
    MatchRole role = MatchRole::unknown;  // the user's
    Json context;                         // the client context, with the user's lane corrections
};

LcuCycleResult run_lcu_cycle(const bridge::BridgeState& bridge, LiveMatch match);
LcuCycleResult run_lcu_cycle(const bridge::ServiceContext& services, LiveMatch match);  // with its version

// Prices and cooldowns belong to a version of the game: when neither that nor the client tells it, its program does.
void find_version(const bridge::ServiceContext& services, LiveMatch& match, Json& client_context);

}
