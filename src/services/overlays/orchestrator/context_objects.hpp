#pragma once
#include "services/bridge/bridge_state.hpp"

// What the overlays' pages are told of the client and of the Mayhem mode.
namespace tarnivel::overlays {

Json build_client_context_object(const bridge::BridgeState& state);
Json build_mayhem_context_object(const bridge::BridgeState& state);

}
