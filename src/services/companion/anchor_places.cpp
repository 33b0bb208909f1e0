/*
 * Works out where the small and the large figure stand on the desktop: default places, sizes that
 * fit the work area, and whether a remembered place still serves. Nothing is stored here; results
 * depend on the monitors, rectangles and memories passed in. Rectangles are logical, and become
 * pixels only to be compared with monitors.
 */
#include "services/companion/anchor_places.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel::companion {

namespace {

constexpr double lowest_area = 360;
constexpr double corner_margin = 18, fit_margin = 8, edge_margin = 24;
constexpr double usual_width = 300, usual_height = 460;  // of the large figure

bool is_large_figure(const LogicalRect& rect) {
    return rect.width >= least_large_figure.width && rect.height >= least_large_figure.height;
}

// The lower right corner. In an area too small for that, the upper left margin wins: a width of
// 300 in an area of 300 starts at 18 and sticks out on the right.
LogicalRect in_corner(const LogicalRect& area, LogicalSize size) {
    return {std::max(area.x + corner_margin, area.x + area.width - size.width - corner_margin),
            std::max(area.y + corner_margin, area.y + area.height - size.height - corner_margin), size.width,
            size.height};
}

// Along one axis: where something of this size begins that ends where the other did.
double fit(double end, double size, double from, double room) {
    // `last` is raised to `first` where the room is too small, because `std::clamp` needs its
    // limits in order. With 1000 of room from 0 and a size of 300, the limits are 8 and 692: an
    // end of 900 begins at 600, an end of 1200 at 692.
    const double first = from + fit_margin, last = std::max(from + room - size - fit_margin, first);
    return std::isfinite(end) ? std::clamp(end - size, first, last) : last;
}

// Shrinks the size to leave a margin on both sides, but not below 1, then keeps the right and
// lower edges where they were. A figure that changes size therefore grows to the left and upwards.
LogicalRect fit_figure(const LogicalRect& rect, const LogicalRect& area, LogicalSize size) {
    const double width = std::min(size.width, std::max(area.width - 2 * fit_margin, 1.0)),
                 height = std::min(size.height, std::max(area.height - 2 * fit_margin, 1.0));
    return {fit(rect.x + rect.width, width, area.x, area.width), fit(rect.y + rect.height, height, area.y, area.height),
            width, height};
}

Bounds physical(const LogicalRect& rect, double scale) {
    // Each value is rounded by itself: 101 at a scale of 1.5 is 151.5 and becomes 152.
    const auto pixels = [scale](double logical) { return static_cast<int>(std::lround(logical * scale)); };
    return {pixels(rect.x), pixels(rect.y), pixels(rect.width), pixels(rect.height)};
}

}

double desktop_scale(const Monitors& monitors) {
    // The first monitor's scale serves for the whole desktop. The negated comparison also catches
    // NaN, which `<= 0` would let through.
    return monitors.empty() || !(monitors.front().scale > 0) ? 1 : monitors.front().scale;
}

bool is_small_figure(const LogicalRect& rect) {
    // One unit of slack, so that a size slightly off after rounding still counts as small.
    return rect.width <= small_figure.width + 1 && rect.height <= small_figure.height + 1;
}

LogicalSize least_figure_size(const LogicalRect& rect) {
    return is_small_figure(rect) ? small_figure : least_large_figure;
}

LogicalRect figure_area(const Monitors& monitors, const LogicalRect& rect) {
    // Coordinates that aren't finite can't be turned into pixels, so they lead to the primary
    // monitor.
    if (!overlays::is_finite(rect)) return first_figure_area(monitors);
    return overlays::monitor_work_area_at(monitors, physical(rect, desktop_scale(monitors)), lowest_area);
}

LogicalRect first_figure_area(const Monitors& monitors) {
    return overlays::primary_monitor_workspace_rect(monitors, lowest_area);
}

LogicalRect fit_small_figure(const LogicalRect& rect, const LogicalRect& area) {
    return fit_figure(rect, area, small_figure);
}

// A finite size is raised to the least one, any other replaced by the usual. In a small area
// `fit_figure` may still go below the least size.
LogicalRect fit_large_figure(const LogicalRect& rect, const LogicalRect& area, LogicalSize wanted) {
    const auto size = [](double given, double least, double usual) {
        return std::isfinite(given) ? std::max(given, least) : usual;
    };
    return fit_figure(rect, area,
                      {size(wanted.width, least_large_figure.width, usual_width),
                       size(wanted.height, least_large_figure.height, usual_height)});
}

LogicalRect default_small_bounds(const Monitors& monitors) {
    return in_corner(first_figure_area(monitors), small_figure);
}

LogicalRect default_pet_character_bounds(const Monitors& monitors) {
    const LogicalRect area = first_figure_area(monitors);
    // An area of 1300 by 780 gives 286 by 437; one of 1920 by 1040 would give 422 by 582 and is
    // cut to 300 by 460.
    return in_corner(area, {std::clamp(std::round(0.22 * area.width), 280.0, usual_width),
                            std::clamp(std::round(0.56 * area.height), 400.0, usual_height)});
}

LogicalRect initial_pet_window_bounds(const Monitors& monitors, const std::optional<LogicalRect>& remembered) {
    const auto left_there = remembered ? overlays::monitor_rect_overlapping(monitors, *remembered) : std::nullopt;
    return left_there ? *left_there : default_small_bounds(monitors);
}

// A remembered place must be large and still touch a monitor. Failing that, the current one stays
// if it is large, and only then does the default apply.
LogicalRect expanded_pet_window_bounds(const Monitors& monitors, const std::optional<LogicalRect>& remembered,
                                       const LogicalRect& current) {
    if (remembered && is_large_figure(*remembered) && overlays::monitor_rect_overlapping(monitors, *remembered))
        return *remembered;
    return is_large_figure(current) ? current : default_pet_character_bounds(monitors);
}

std::optional<LogicalRect> figure_left_at(const overlays::WindowMemoryStore& memories, std::string_view key,
                                          const Monitors& monitors) {
    const auto place = memories.cached_window_memory(key), then = memories.reference_viewport(key);
    if (!place || !then) return place;
    // A tiny rectangle at the old area's corner finds the area that is there today.
    const LogicalRect now = figure_area(monitors, {then->x, then->y, 2, 2});
    const bool is_the_same = overlays::rects_nearly_equal(now, *then), has_gone = now.x != then->x || now.y != then->y;
    // A different corner means that the old area is no longer there, so there is nothing to carry
    // the place over to. Only an area with the same corner but another size, say 1000 high instead
    // of 1040, moves the place along.
    if (is_the_same || has_gone) return place;
    return overlays::at_whole_pixels(overlays::kept_inside(overlays::carried_over(*place, *then, now), now));
}

bool is_near_work_area_edge(const Monitors& monitors, const LogicalRect& rect) {
    if (monitors.empty()) return false;
    const double scale = desktop_scale(monitors);
    const Bounds window = physical(rect, scale), &area = monitor_for(monitors, window).bounds;
    const int right = window.x + window.width, bottom = window.y + window.height;
    const int left_room = window.x - area.x, upper_room = window.y - area.y, right_room = area.x + area.width - right,
              lower_room = area.y + area.height - bottom;
    // Without this, a window entirely outside the monitor would have negative room on one side and
    // count as near.
    const bool is_on_it =
        window.x < area.x + area.width && window.y < area.y + area.height && area.x < right && area.y < bottom;
    // A window that sticks out over an edge has negative room there and counts as near. The margin
    // grows with the scale: 24 at 1.5 is 36 pixels.
    return is_on_it && std::min({left_room, upper_room, right_room, lower_room}) <= std::lround(edge_margin * scale);
}

}
