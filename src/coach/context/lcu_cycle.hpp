#pragma once
#include <string_view>
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::coach {

// The lanes of the match as a tick takes them.
struct LcuCycleResult {
    std::string_view role;  // the user's; "UNKNOWN" when it can't be told
    Json context;           // the client context, with the user's lane corrections
};

LcuCycleResult run_lcu_cycle(const bridge::BridgeState& bridge, const Json& snapshot);

}
