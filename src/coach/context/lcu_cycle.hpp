#pragma once
#include "base/game/roles.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::coach {

// The lanes of the match as a tick takes them.
struct LcuCycleResult {
    MatchRole role = MatchRole::unknown;  // the user's
    Json context;                         // the client context, with the user's lane corrections
};

LcuCycleResult run_lcu_cycle(const bridge::BridgeState& bridge, const Json& snapshot);

}
