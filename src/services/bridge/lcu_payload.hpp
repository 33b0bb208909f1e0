#pragma once
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::bridge {

// All that the bridge knows of the League client at this moment, as windows and local clients get it ("LCU_UPDATE").
Json build_lcu_update_payload(const BridgeState& state);

// The same for news about the client: while its transport is down, only that is told.
Json lcu_update_payload(const BridgeState& state);

}
