#pragma once
#include "services/bridge/bridge_state.hpp"
#include "services/overlays/orchestrator/overlay_desktop.hpp"

namespace tarnivel::overlays {

// Hides every overlay that is out of place, whatever else is going on: after a match the screen is the player's again.
// Called twice a second by a task of its own.
void run_exit_guard_pass(OverlayDesktop& desktop, bridge::BridgeState& bridge);

}
