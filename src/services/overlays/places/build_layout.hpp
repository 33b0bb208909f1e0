#pragma once
#include "services/lcu/game_hud_settings.hpp"
#include "services/overlays/places/monitor_areas.hpp"

namespace tarnivel::overlays {

class BuildPreferences;

// The build overlay stands above the game's own panels at the bottom, right of their middle, however large the player
// has made them.
struct BuildOverlayPlacement {
    Bounds physical;
    LogicalRect logical;
    double effectiveOffsetX = 0, effectiveOffsetY = 0;  // what the player's own offsets came to
    double scale = 1;
    double hudScale = 1;
    std::string_view hudScaleSource;
    bool clamped = false;  // he wants it where it doesn't fit
};

// Nothing without a game's window that shows enough of itself.
std::optional<BuildOverlayPlacement> compute_build_overlay_placement(bridge::BridgeState& state,
                                                                     const BuildPreferences& preferences,
                                                                     const Monitors& monitors);
std::optional<BuildOverlayPlacement> place_build_overlay(const Bounds& game, const Monitor& monitor,
                                                         const lcu::HudScaleReading& hud, const Json& preferences);

// By how much the game's panels differ from those of a window 1080 pixels high at full scale
double hud_factor(double hud_scale, double window_height);

}
