#include "services/settings/pregame_scale.hpp"
#include <algorithm>
#include "services/settings/setting_readers.hpp"

namespace tarnivel::settings {

double pregame_font_scale(const Json& config) {
    for (const char* window : {"bp-window", "main-window"})
        if (const auto size = config["overlaySurfaceVisuals"][window]["fontSize"].as_f64())
            return std::clamp(*size, least_pregame_scale, largest_pregame_scale);
    const double size = config["fontSize"].as_f64().value_or(1);
    return size >= least_pregame_scale && size <= largest_pregame_scale ? size : 1;
}

double pregame_visual_scale(const Settings& settings) { return pregame_font_scale(resolve_visual_config(settings)); }

}
