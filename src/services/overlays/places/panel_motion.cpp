/*
 * Works out where the main overlay's panels may stand after a drag, a zoom or a fold to a pill.
 * Dragged and zoomed panels end in clamp_panel_origin, which compares sizes already multiplied by
 * the scale with the viewport. The panel beside the pill instead gets a margin and a size that
 * shrinks with the area.
 */
#include "services/overlays/places/panel_motion.hpp"
#include <algorithm>

namespace tarnivel::overlays {

namespace {

constexpr double header_height = 32;

double inside(double wanted, double size, double space) { return std::clamp(wanted, 0.0, std::max(space - size, 0.0)); }

struct Axis {
    double margin = 0, size = 0, last = 0;  // the size without the scale, and the last place where it fits
};
// Raising the space to 1 keeps last from falling below margin, as std::clamp needs. A space of 400
// at scale 1 with 380 as the largest gives margin 8, size 380 and last 12.
Axis fit(double space, double scale, double largest) {
    space = std::max(space, 1.0);
    const double margin = std::min(8.0, (space - 1) * 0.5);
    const double size = std::min((space - 2 * margin) / scale, largest);
    return {margin, size, std::max(margin, space - margin - scale * size)};
}

}

LogicalPosition clamp_panel_origin(LogicalPosition wanted, LogicalSize panel, double scale, LogicalSize viewport) {
    return {inside(wanted.x, panel.width * scale, viewport.width),
            inside(wanted.y, panel.height * scale, viewport.height)};
}

LogicalPosition clamp_header_panel_origin(LogicalPosition wanted, double width, double scale, LogicalSize viewport) {
    return clamp_panel_origin(wanted, {width, header_height}, scale, viewport);
}

LogicalPosition zoom_header_panel_origin(LogicalPosition origin, LogicalPosition fixed, double width, double old_scale,
                                         double new_scale, LogicalSize viewport) {
    // At a ratio of 1.5, an origin 40 left of the fixed point ends 60 left of it.
    const double ratio = new_scale / old_scale;
    return clamp_header_panel_origin({fixed.x + (origin.x - fixed.x) * ratio, fixed.y + (origin.y - fixed.y) * ratio},
                                     width, new_scale, viewport);
}

LogicalPosition clamp_workspace_panel_position(double content_width, double scale, LogicalPosition anchor,
                                               LogicalSize area) {
    scale = std::clamp(scale, 0.8, 1.5);
    const Axis across = fit(area.width, scale, 380), down = fit(area.height, scale, 440);
    // The panel grows to the left of what it showed.
    const double left = anchor.x + scale * (std::clamp(content_width, 0.0, across.size) - across.size);
    return {std::clamp(left, across.margin, across.last), std::clamp(anchor.y, down.margin, down.last)};
}

}
