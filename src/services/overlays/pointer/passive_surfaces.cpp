/*
 * Checks the list of clickable surfaces that a page reports, then finds the one under a given
 * point. A report is measured against its own viewport, so the lookups can rely on ordered edges
 * once it has passed. A screen point has to go through page_position first, because
 * passive_surface_hit compares in the page's pixels. Both use the window bounds in `made_in`, kept
 * beside the report.
 */
#include "services/overlays/pointer/passive_surfaces.hpp"
#include <algorithm>
#include <ranges>
#include "services/overlays/content/surface_visuals.hpp"

namespace tarnivel::overlays {

namespace {

constexpr std::size_t longest_name = 96, most_surfaces = 32, most_actions = 64;
constexpr double largest_viewport = 16384;

bool is_name(const std::string& text) { return !text.empty() && text.size() <= longest_name; }

}

bool validate_passive_surfaces(const PassiveSurfaceReport& report) {
    const auto [width, height] = report.viewport;
    // A NaN fails too, as comparisons with it are false; the same holds for the edges below.
    const auto is_side = [](double side) { return side > 0 && side <= largest_viewport; };
    if (!is_name(report.session) || !is_side(width) || !is_side(height) || report.surfaces.size() > most_surfaces ||
        (report.renew_only && !report.surfaces.empty()))
        return false;

    const auto is_inside = [&](const PassiveSurfaceReport::Rect& rect) {
        const auto [left, top, right, bottom] = rect;
        // Edges may touch the viewport's, but a rectangle without width or height is refused.
        return left >= 0 && top >= 0 && left < right && right <= width && top < bottom && bottom <= height;
    };
    return std::ranges::all_of(report.surfaces, [&](const PassiveSurfaceReport::Surface& surface) {
        return is_name(surface.id) && is_inside(surface.rect) &&
               (surface.workspace ? is_workspace_surface(*surface.workspace) : surface.drag_actions.empty()) &&
               surface.actions.size() <= most_actions && surface.drag_actions.size() <= most_actions &&
               std::ranges::all_of(surface.actions, is_inside) && std::ranges::all_of(surface.drag_actions, is_inside);
    });
}

LogicalPosition page_position(const PassiveSurfaces& surfaces, int x, int y) {
    const Bounds& window = surfaces.made_in.main_overlay;
    const auto [width, height] = surfaces.report.viewport;
    // With the window at x 100 and 1920 wide, and a viewport 1280 wide, a screen x of 1060 gives
    // 960 * 1280 / 1920 = 640.
    return {(x - window.x) * width / std::max(window.width, 1), (y - window.y) * height / std::max(window.height, 1)};
}

bool contains(const PassiveSurfaceReport::Rect& rect, LogicalPosition point) {
    const auto [left, top, right, bottom] = rect;
    // Right and bottom are left out, so two rectangles that share an edge never both contain a
    // point.
    return point.x >= left && point.x < right && point.y >= top && point.y < bottom;
}

const PassiveSurfaceReport::Surface* passive_surface_hit(const PassiveSurfaces& surfaces, LogicalPosition point,
                                                         bool include_drag_only) {
    const Bounds& window = surfaces.made_in.main_overlay;
    if (window.width < 1 || window.height < 1) return nullptr;
    // Later surfaces count as lying above earlier ones, so the search runs from the end.
    for (const auto& surface : surfaces.report.surfaces | std::views::reverse)
        if ((include_drag_only || !surface.drag || surface.workspace) && contains(surface.rect, point)) return &surface;
    return nullptr;
}

}
