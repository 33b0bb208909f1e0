/*
 * Translates between physical window bounds and the logical coordinates in which overlays are
 * placed, and finds the monitor that a window belongs to. A monitor is chosen by the window's
 * centre, and its scale then divides the bounds. When no monitor fits, the functions fall back to
 * the first one in the list and then to fixed values, while those returning an optional give
 * nothing for a window that can't be used. The list of monitors is shared by all callers and kept
 * for a second.
 */
#include "services/overlays/places/monitor_areas.hpp"
#include <algorithm>
#include <climits>
#include <cmath>
#include "platform/system/panel_scale.hpp"
#include "services/bridge/game_window.hpp"

namespace tarnivel::overlays {

namespace {

constexpr double task_bar = 40;
constexpr LogicalRect unknown_monitor{0, 0, 1920, 1040};
constexpr double smallest_width = 400, smallest_height = 300;
constexpr double least_visible = 60;

// The right and lower edges don't belong to a monitor, so a centre at x 1920 between two
// neighbours falls to the right one alone.
const Monitor* monitor_at(const Monitors& monitors, const Bounds& bounds) {
    const double x = bounds.x + bounds.width / 2.0, y = bounds.y + bounds.height / 2.0;
    const auto found = std::ranges::find_if(monitors, [&](const Monitor& monitor) {
        const Bounds& area = monitor.bounds;
        return x >= area.x && x < area.x + area.width && y >= area.y && y < area.y + area.height;
    });
    return found == monitors.end() ? nullptr : &*found;
}

// The task bar's 40 is taken off after scaling: 1080 pixels at scale 1.5 are 720, which leaves
// 680. The height never falls below lowest.
LogicalRect work_area_of(const Monitor& monitor, double lowest) {
    const auto& [x, y, width, height] = monitor.bounds;
    const double scale = monitor.scale;
    return {x / scale, y / scale, width / scale, std::max(height / scale - task_bar, lowest)};
}

}

// Every pass over the overlays asks several times, and each reading is a new connection to the display.
Monitors current_monitors() {
    constexpr auto fresh_for = 1s;
    struct Reading {
        Monitors monitors;
        TimePoint ends = TimePoint::min();
        double panel_scale = 0;
    };
    // A reading is reused only while it is fresh and the panel scale is the same, so a changed
    // scale takes effect at once. The first call finds an end in the past and reads.
    static Guarded<Reading> last;
    const TimePoint now = system_clock().now();
    const double scale = panel_scale();
    {
        const auto reading = last.lock();
        if (now < reading->ends && reading->panel_scale == scale) return reading->monitors;
    }
    // The lock isn't held while the display is asked, so two callers may both read, and the later
    // one's result stays. A failed reading becomes an empty list and is also kept for the second.
    Monitors monitors = list_monitors_for_panels().value_or(Monitors());
    *last.lock() = {monitors, now + fresh_for, scale};
    return monitors;
}

// The first monitor in the list is taken as the primary one.
LogicalRect primary_monitor_workspace_rect(const Monitors& monitors, double lowest) {
    if (monitors.empty() || !(monitors.front().scale > 0)) return unknown_monitor;
    return work_area_of(monitors.front(), lowest);
}

PhysicalSize largest_overlay_size(const Monitors& monitors) {
    constexpr Bounds unknown{0, 0, 16384, 16384};
    // Measures from the outermost edge on one side to that on the other, gaps included. Monitors
    // from -1920 to 0 and from 0 to 2560 give 4480. The member pointers let the same code serve
    // both directions.
    const auto extent = [&](int Bounds::*start, int Bounds::*length) {
        int from = INT_MAX, to = INT_MIN;
        for (const Monitor& monitor : monitors) {
            from = std::min(from, monitor.bounds.*start);
            to = std::max(to, monitor.bounds.*start + monitor.bounds.*length);
        }
        return monitors.empty() ? unknown.*length : to - from;
    };
    return {extent(&Bounds::x, &Bounds::width), extent(&Bounds::y, &Bounds::height)};
}

// The bounds are physical, but the result is logical, in the scale of the monitor found.
LogicalRect monitor_work_area_at(const Monitors& monitors, const Bounds& bounds, double lowest) {
    const Monitor* monitor = monitor_at(monitors, bounds);
    return monitor && monitor->scale > 0 ? work_area_of(*monitor, lowest)
                                         : primary_monitor_workspace_rect(monitors, lowest);
}

// The result is always above 0, so callers can divide by it.
double scale_at_rect(const Monitors& monitors, const Bounds& bounds) {
    const Monitor* monitor = monitor_at(monitors, bounds);
    if (!monitor && !monitors.empty()) monitor = &monitors.front();
    return monitor && monitor->scale > 0 ? monitor->scale : 1;
}

LogicalRect game_monitor_work_area(const bridge::BridgeState& state, const Monitors& monitors) {
    const auto window = bridge::tracked_window(state);
    return window ? monitor_work_area_at(monitors, window->bounds) : primary_monitor_workspace_rect(monitors);
}

// Also nothing when the window is smaller than the least logical size that
// logical_bounds_from_physical accepts.
std::optional<LogicalRect> game_client_bounds(const bridge::BridgeState& state, const Monitors& monitors) {
    const auto window = bridge::followed_game(state);
    if (!window || window->is_minimized) return {};
    return logical_bounds_from_physical(window->bounds, scale_at_rect(monitors, window->bounds));
}

// Has no such least size: one physical pixel in each direction is enough.
std::optional<LogicalRect> league_client_window_rect(const bridge::BridgeState& state, const Monitors& monitors) {
    const auto window = bridge::followed_league_client(state);
    if (!window || window->is_minimized) return {};
    const auto& [x, y, width, height] = window->bounds;
    if (width < 1 || height < 1) return {};
    const double scale = scale_at_rect(monitors, window->bounds);
    return LogicalRect{std::round(x / scale), std::round(y / scale), std::round(width / scale),
                       std::round(height / scale)};
}

// The limits apply to the logical size: 800 by 600 at scale 2 is just accepted as 400 by 300,
// while a width of 780 becomes 390 and is refused.
std::optional<LogicalRect> logical_bounds_from_physical(const Bounds& bounds, double scale) {
    if (bounds.width < 2 || bounds.height < 2 || !std::isfinite(scale) || scale <= 0) return {};
    const LogicalRect rect{std::round(bounds.x / scale), std::round(bounds.y / scale), std::round(bounds.width / scale),
                           std::round(bounds.height / scale)};
    if (rect.width < smallest_width || rect.height < smallest_height) return {};
    return rect;
}

// Each monitor's bounds are divided by its own scale before the comparison. The rectangle comes
// back unchanged, not cut to the monitor, once at least 60 by 60 of it lies on one of them.
std::optional<LogicalRect> monitor_rect_overlapping(const Monitors& monitors, const LogicalRect& rect) {
    for (const Monitor& monitor : monitors) {
        const Bounds& bounds = monitor.bounds;
        const double scale = monitor.scale;
        if (!(scale > 0)) continue;
        const auto part =
            intersect_rects(rect, {bounds.x / scale, bounds.y / scale, bounds.width / scale, bounds.height / scale});
        if (part && part->width >= least_visible && part->height >= least_visible) return rect;
    }
    return {};
}

LogicalRect largest_overlap_rect(const LogicalRect& first, std::span<const LogicalRect> others,
                                 const LogicalRect& target) {
    const auto shared = [&](const LogicalRect& rect) {
        const auto part = intersect_rects(rect, target);
        return part ? part->width * part->height : 0;
    };
    LogicalRect chosen = first;
    // On a tie the later rectangle wins, also over the first. Without the test for more than 0,
    // one that doesn't touch the target would replace a first that doesn't touch it either.
    for (const LogicalRect& other : others)
        if (shared(other) > 0 && shared(other) >= shared(chosen)) chosen = other;
    return chosen;
}

}
