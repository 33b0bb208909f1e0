#pragma once
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::commands {

// How the tasks of the match stand, in short: "quest_health_summary_v1"
Json quest_health_summary(const bridge::BridgeState& bridge);

}
