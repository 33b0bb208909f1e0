/*
 * Reads the user's settings for single panels from "activeVisualConfig", anew at each call.
 */
#include "services/overlays/content/surface_visuals.hpp"
#include <algorithm>

namespace tarnivel::overlays {

bool is_workspace_surface(std::string_view id) {
    return std::ranges::find(workspace_surfaces, id) != workspace_surfaces.end();
}

std::optional<double> surface_visual_scale(const settings::Settings& settings, std::string_view surface) {
    const auto config = settings.read_setting_value("activeVisualConfig");
    const auto scale = config["overlaySurfaceVisuals"][surface]["scale"].as_f64();
    // A stored 0.5 becomes 0.8 and 2.0 becomes 1.5; without a number there is no scale, which
    // leaves the choice to the caller.
    return scale ? std::optional(std::clamp(*scale, 0.8, 1.5)) : std::nullopt;
}

bool surface_visual_visible(const settings::Settings& settings, std::string_view surface) {
    const auto config = settings.read_setting_value("activeVisualConfig");
    return config["overlaySurfaceVisuals"][surface]["visible"].as_bool().value_or(true);
}

}
