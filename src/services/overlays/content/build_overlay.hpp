#pragma once
#include <optional>
#include "platform/system/bounds.hpp"
#include "services/bridge/bridge_state.hpp"

// The overlay with advice on what to buy next, which comes up with the scoreboard or when there is gold to spend.
namespace tarnivel::overlays {

bool build_overlay_requested(const bridge::BridgeState& state, bool scoreboard_held);
bool build_surface_available();                   // there is a plan to show
std::optional<Bounds> build_overlay_placement();  // nothing while it is hidden
void expire_build_overlay_preview();              // the user tries out its look for half a minute at most
void clear_build_overlay_preview();
void prewarm_build_overlay();  // makes the window before it is wanted

}
