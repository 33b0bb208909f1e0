/*
 * Checks the report in which the main overlay's page lists its clickable surfaces. Sizes and
 * counts are bounded first, then each surface and its rects are tested against the viewport; one
 * bad entry refuses the whole report.
 */
#include "services/overlays/windows/passive_surfaces.hpp"
#include <algorithm>
#include "base/core/missing.hpp"
#include "services/overlays/content/surface_visuals.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::size_t longest_name = 96, most_surfaces = 32, most_actions = 64;
constexpr double largest_viewport = 16384;

bool is_name(const std::string& text) { return !text.empty() && text.size() <= longest_name; }

}

bool validate_passive_surfaces(const PassiveSurfaceReport& report) {
    const auto [width, height] = report.viewport;
    const auto is_side = [](double side) { return side > 0 && side <= largest_viewport; };
    // A report that only renews must carry no surfaces. A viewport side that is not a number fails
    // too, since its comparisons are false.
    if (!is_name(report.session) || !is_side(width) || !is_side(height) || report.surfaces.size() > most_surfaces ||
        (report.renew_only && !report.surfaces.empty()))
        return false;

    // Edges may touch the viewport, but a rect must have an area: in a viewport 800 wide, left 700
    // and right 800 pass, while right 801 fails.
    const auto is_inside = [&](const PassiveSurfaceReport::Rect& rect) {
        const auto [left, top, right, bottom] = rect;
        return left >= 0 && top >= 0 && left < right && right <= width && top < bottom && bottom <= height;
    };
    return std::ranges::all_of(report.surfaces, [&](const PassiveSurfaceReport::Surface& surface) {
        return is_name(surface.id) && is_inside(surface.rect) &&
               (surface.workspace ? is_workspace_surface(*surface.workspace) : surface.drag_actions.empty()) &&
               surface.actions.size() <= most_actions && surface.drag_actions.size() <= most_actions &&
               std::ranges::all_of(surface.actions, is_inside) && std::ranges::all_of(surface.drag_actions, is_inside);
    });
}

Result<bool> apply_passive_surfaces(const WebWindow& caller, const PassiveSurfaceReport& report) {
    // The caller is checked before the report, so another window gets this error even for a
    // malformed one.
    if (caller.label() != "overlay-main") return fail("overlay_main_only");
    if (!validate_passive_surfaces(report)) return fail("invalid_passive_surfaces");
    return missing<"overlays: passive pointer", bool>();  // not followed: the page keeps to what needs no click
}

}
