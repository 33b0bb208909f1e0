#pragma once
#include "services/bridge/bridge_state.hpp"

// The overlay with advice on what to buy next, which comes up with the scoreboard or when there is gold to spend.
namespace tarnivel::overlays {

bool build_overlay_requested(const bridge::BridgeState& state, bool scoreboard_held);
bool build_surface_available();  // there is a plan to show
void prewarm_build_overlay();    // makes the window before it is wanted

}
