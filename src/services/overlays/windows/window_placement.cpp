/*
 * Reads where a window stands and moves or resizes it, in logical units or in pixels. The logical
 * calls multiply by the window's scale and hand over to the physical ones, which compare with the
 * present state, count the native call and touch the window. The count goes to the managed
 * WindowFactory, which must exist before a window is placed.
 */
#include "services/overlays/windows/window_placement.hpp"
#include <algorithm>
#include <cmath>
#include "platform/web_view/application.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/places/monitor_areas.hpp"
#include "services/overlays/windows/window_factory.hpp"

namespace tarnivel::overlays {

namespace {

// An unknown scale counts as 1. The lower limit keeps the division in window_logical_rect away
// from zero.
double scale_of(const WebWindow& window) { return std::max(window.scale().value_or(1), 0.1); }

// At a scale of 1.5, 101 becomes 151.5 and is rounded to 152.
int physical(const WebWindow& window, double logical) {
    return static_cast<int>(std::lround(logical * scale_of(window)));
}

// Rounding between logical units and pixels may be off by one. So 151 and 152 count as the same
// place, 150 and 152 don't.
bool is_within_a_pixel(int a, int b) { return std::abs(a - b) <= 1; }

void count_placement(const bridge::ServiceContext& context, const WebWindow& window) {
    context.application.managed().get<WindowFactory>().native_calls().record_overlay_native_call(
        window.label(), NativeCallKind::placement);
}

}

// Joins the outer position with the inner size. At a scale of 1.5, a window at x 300 that is 600
// wide gives 200 and 400.
std::optional<LogicalRect> window_logical_rect(const std::optional<WebWindow>& window) {
    if (!window) return {};
    const auto position = window->outer_position();
    const auto size = window->inner_size();
    if (!position || !size) return {};
    const double scale = scale_of(*window);
    return LogicalRect{position->x / scale, position->y / scale, size->width / scale, size->height / scale};
}

Result<> apply_window_logical_size(const bridge::ServiceContext& context, const WebWindow& window, LogicalSize size) {
    return apply_window_physical_size(context, window, {physical(window, size.width), physical(window, size.height)});
}

Result<> apply_window_logical_position(const bridge::ServiceContext& context, const WebWindow& window,
                                       LogicalPosition position) {
    return apply_window_physical_position(context, window,
                                          {physical(window, position.x), physical(window, position.y)});
}

Result<> apply_window_physical_size(const bridge::ServiceContext& context, const WebWindow& window, PhysicalSize size) {
    const PhysicalSize largest = largest_overlay_size(current_monitors());
    // Limited before the comparison, so a window that already has the largest size isn't resized
    // by each request for more.
    size = {std::min(size.width, largest.width), std::min(size.height, largest.height)};
    const auto now = window.inner_size();
    if (now && is_within_a_pixel(now->width, size.width) && is_within_a_pixel(now->height, size.height)) return {};
    count_placement(context, window);
    return window.set_size(size);
}

Result<> apply_window_physical_position(const bridge::ServiceContext& context, const WebWindow& window,
                                        PhysicalPosition position) {
    // If the position can't be read, the window is moved anyway.
    const auto now = window.outer_position();
    if (now && is_within_a_pixel(now->x, position.x) && is_within_a_pixel(now->y, position.y)) return {};
    count_placement(context, window);
    return window.set_position(position);
}

bool label_has_window_memory(std::string_view label) {
    return std::ranges::find(remembered_windows, label) != remembered_windows.end();
}

}
