/*
 * Computes where the build overlay stands over the game's window, in physical pixels and in
 * logical ones. Each direction is handled by an Axis, which starts from the usual place, adds the
 * player's offset and keeps the result within its limits. The placement also reports which offsets
 * were really reached and whether anything had to give way. compute_build_overlay_placement
 * collects the live inputs, while place_build_overlay works from its arguments alone.
 */
#include "services/overlays/places/build_layout.hpp"
#include <algorithm>
#include "services/bridge/game_window.hpp"
#include "services/lcu/game_hud_regions.hpp"
#include "services/overlays/content/build_preferences.hpp"

namespace tarnivel::overlays {

namespace {

constexpr double panel_width = 260, panel_height = 92, margin = 8, above_hud = 12;  // in logical pixels
constexpr double usual_height = 222, least_height = 182, right_of_middle = 250;     // of the game's panels, at factor 1
constexpr double furthest_offset = 8192;

// The window must be at least as wide as high and at most four times as wide; 1920 by 1080 gives
// 1.78 and passes.
bool can_be_placed_on(const Bounds& game, const Monitor& monitor) {
    const double ratio = static_cast<double>(game.width) / game.height;
    return lcu::is_game_size(game) && ratio >= 1 && ratio <= 4 && monitor.scale >= 0.5 && monitor.scale <= 8;
}

// One of the two directions: where the overlay is wanted, and between which places it may stand.
struct Axis {
    // Everything is in physical pixels except wanted_offset, which is logical; scale converts
    // between them.
    double usual, least, most, wanted_offset, scale;

    double offset() const { return std::clamp(wanted_offset, -furthest_offset, furthest_offset); }
    double wanted() const { return usual + offset() * scale; }
    // std::clamp requires least <= most, so has_room must be asked before this or anything built
    // on it.
    double place() const { return std::clamp(wanted(), least, most); }
    // What is left of the offset after the limits. With usual 1000, scale 2 and offset 50 the
    // wanted place is 1100; if most is 1060, the result is (1060 - 1100) / 2 + 50 = 30.
    double effective_offset() const { return (place() - wanted()) / scale + offset(); }
    bool has_room() const { return least <= most; }
    // The tolerance ignores rounding errors. An offset cut to furthest_offset counts as clamped
    // even if the place then fits.
    bool clamped() const { return std::abs(place() - wanted()) > 0.01 || offset() != wanted_offset; }
};

int pixels(double value) { return static_cast<int>(std::lround(value)); }

}

// The scale moves only a part of the size: at 1080 pixels a scale of 1 gives 1 and a scale of 0
// still gives 0.66. At 1440 pixels and scale 1 it is 1.33.
double hud_factor(double hud_scale, double window_height) { return (0.34 * hud_scale + 0.66) * window_height / 1080; }

std::optional<BuildOverlayPlacement> place_build_overlay(const Bounds& game, const Monitor& monitor,
                                                         const lcu::HudScaleReading& hud, const Json& preferences) {
    const Bounds visible = common_part(game, monitor.bounds);
    if (!can_be_placed_on(game, monitor) || visible.width == 0) return {};

    const double scale = std::clamp(preferences["scale"].as_f64().value_or(1), 0.8, 1.5);
    const double pixel = monitor.scale, factor = hud_factor(hud.globalScale, game.height);
    const double width = pixel * panel_width * scale, height = pixel * panel_height * scale;
    const double bottom = game.y + game.height - above_hud * pixel;
    // In a 1920 by 1080 window at the origin, with all factors 1, the usual x is 960 + 250 - 130 =
    // 1080.
    const Axis x{.usual = game.x + 0.5 * game.width + right_of_middle * factor - 0.5 * width,
                 .least = visible.x + margin * pixel,
                 .most = visible.x + visible.width - margin * pixel - width,
                 .wanted_offset = preferences["offsetX"].as_f64().value_or(0),
                 .scale = pixel};
    // In the same window bottom is 1068, so the usual y is 1068 - 222 - 92 = 754. The most is 1068
    // - 182 - 92 = 794, so the player can lower the overlay by 40 pixels before it is stopped.
    const Axis y{.usual = bottom - usual_height * factor - height,
                 .least = visible.y + margin * pixel,
                 .most = std::min(bottom - least_height * factor, visible.y + visible.height - margin * pixel) - height,
                 .wanted_offset = preferences["offsetY"].as_f64().value_or(0),
                 .scale = pixel};
    // Has to come before the places are read below, for a part of the window too small for the
    // overlay leaves no valid range.
    if (!x.has_room() || !y.has_room()) return {};

    return BuildOverlayPlacement{
        .physical = {pixels(x.place()), pixels(y.place()), pixels(width), pixels(height)},
        .logical = {x.place() / pixel, y.place() / pixel, panel_width * scale, panel_height * scale},
        .effectiveOffsetX = x.effective_offset(),
        .effectiveOffsetY = y.effective_offset(),
        .scale = scale,
        .hudScale = hud.globalScale,
        .hudScaleSource = hud.source,
        .clamped = x.clamped() || y.clamped()};
}

std::optional<BuildOverlayPlacement> compute_build_overlay_placement(bridge::BridgeState& state,
                                                                     const BuildPreferences& preferences,
                                                                     const Monitors& monitors) {
    const auto game = bridge::followed_game(state);
    if (!game || game->is_minimized || monitors.empty()) return {};
    return place_build_overlay(game->bounds, monitor_for(monitors, game->bounds), lcu::read_build_hud_scale(state),
                               preferences.effective_build_overlay_preferences());
}

}
