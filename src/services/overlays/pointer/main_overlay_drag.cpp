/*
 * Moves and resizes the main overlay's window while the mouse holds it. A drag begins only when
 * the match allows it and the pointer is on the visible window; it then keeps the window's
 * rectangle and the pointer's place as its start. move and scale work out a wanted rectangle from
 * that in logical pixels, and apply fits it to the game's monitor, places the window and remembers
 * the result.
 */
#include "services/overlays/pointer/main_overlay_drag.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/log.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/content/scenes.hpp"
#include "services/overlays/places/window_memories.hpp"
#include "services/overlays/windows/window_drag.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "services/overlays/windows/window_placement.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::input_hook"};
constexpr double step_of_a_notch = 1.06, most_notches = 4;

bool names_main_overlay(const Json& labels) {  // or isn't known
    // An empty list forbids the drag, while a value that isn't a list allows it.
    return !labels.is_array() || std::ranges::find(labels.items(), Json(main_overlay)) != labels.items().end();
}

bool can_be_moved(const bridge::BridgeState& state) {
    const Json shown = state.area<OverlayState>().lock()->overlay_runtime_snapshot;
    return names_main_overlay(shown["desiredOverlays"]) && names_main_overlay(shown["visibleOverlays"]) &&
           shown["presentation"].as_text() != "live_minimal" &&
           is_loading_or_playing(bridge::current_gameflow_phase(state));
}

// Folded, the panel of a Mayhem match keeps its size, and its place isn't remembered.
bool is_folded(const bridge::BridgeState& state) {
    return bridge::is_current_session_mayhem(state) && state.area<OverlayState>().lock()->overlay_collapsed;
}

}

LogicalRect dragged_main_overlay_rect(const LogicalRect& wanted, const LogicalRect& area,
                                      const std::optional<SizeBounds>& sizes) {
    LogicalRect rect = wanted;
    if (sizes) {
        // The size is settled before the place, because where the window fits inside the area
        // depends on how large it is.
        rect.width = std::round(std::clamp(wanted.width, sizes->min_width, sizes->width));
        rect.height = std::round(std::clamp(wanted.height, sizes->min_height, sizes->height));
    }
    return at_whole_pixels(kept_inside(rect, area));
}

std::optional<MainOverlayDrag> MainOverlayDrag::begin_overlay_main_drag(const bridge::ServiceContext& context, int x,
                                                                        int y, std::string_view button) {
    const auto place = can_be_moved(context.bridge) ? hit_test_overlay_main(context, x, y) : std::nullopt;
    if (!place) return {};
    log::info(target, "input_hook: overlay-main drag started",
              {{"button", button}, {"bounds", rect_json(place->rect)}});
    // The drag keeps a pointer to the context, so the context has to outlive it.
    return MainOverlayDrag(context, *place, x, y);
}

std::optional<MainOverlayDrag::Place> MainOverlayDrag::hit_test_overlay_main(const bridge::ServiceContext& context,
                                                                             int x, int y) {
    const auto window = context.application.window(main_overlay);
    const auto place = window && window->is_visible().value_or(false) ? window_outer_bounds(*window) : std::nullopt;
    // The edges belong to the window: at 100 with a width of 400, it is hit from 100 to 500
    // inclusive.
    if (!place || x < place->x || y < place->y || x > place->x + place->width || y > place->y + place->height)
        return {};
    double scale = window->scale().value_or(1);
    // The scale is a divisor here and in move, so zero, a negative or a non-finite value is
    // replaced by 1.
    if (!std::isfinite(scale) || scale <= 0) scale = 1;
    return Place{{place->x / scale, place->y / scale, place->width / scale, place->height / scale}, scale};
}

bool MainOverlayDrag::move(int x, int y) {
    const auto& [rect, scale] = start_;
    // Counted from the start and not from the last move, so rounding and stops at the area's edge
    // don't add up. At a scale of 1.5, 30 pixels to the right are 20 logical ones.
    return apply({rect.x + (x - x_) / scale, rect.y + (y - y_) / scale, rect.width, rect.height}).has_value();
}

// From here on the moves count from the new size.
bool MainOverlayDrag::scale(int x, int y, int wheel) {
    const auto now = is_folded(context_->bridge) ? std::nullopt : hit_test_overlay_main(*context_, x, y);
    // Folded, or with the pointer off the window, the wheel changes nothing and the drag goes on.
    if (!now) return true;
    // One call counts for four notches at most, a factor of about 1.26.
    const double factor = std::pow(step_of_a_notch, std::clamp(wheel / 120.0, -most_notches, most_notches));
    const double width = std::round(now->rect.width * factor), height = std::round(now->rect.height * factor);
    // The window grows around its middle: one notch makes 400 by 300 into 424 by 318, and moves
    // the corner by -12 and -9.
    const auto applied = apply(
        {now->rect.x + (now->rect.width - width) / 2, now->rect.y + (now->rect.height - height) / 2, width, height});
    if (!applied) return false;
    // The new start is the rectangle as it was fitted, not as it was wanted; after a failure the
    // old start stays.
    start_ = {*applied, now->scale};
    x_ = x;
    y_ = y;
    return true;
}

std::optional<LogicalRect> MainOverlayDrag::apply(const LogicalRect& wanted) const {
    const bridge::BridgeState& state = context_->bridge;
    const auto window = context_->application.window(main_overlay);
    if (!window) return {};
    const bool folded = is_folded(state), mayhem = bridge::is_current_session_mayhem(state);
    const Monitors monitors = current_monitors();
    const LogicalRect rect =
        dragged_main_overlay_rect(wanted, game_monitor_work_area(state, monitors),
                                  folded ? std::nullopt : std::optional(main_overlay_size_bounds(monitors, mayhem)));
    // The size is tried only when the position was set. If either fails, nothing is remembered,
    // and the caller learns that the drag can't go on.
    auto placed = apply_window_logical_position(*context_, *window, {rect.x, rect.y});
    if (placed) placed = apply_window_logical_size(*context_, *window, {rect.width, rect.height});
    if (!placed) {
        log::warn(target, "input_hook: set overlay-main drag bounds failed", {{"error", placed.error().text()}});
        return {};
    }
    const ManagedObjects& managed = context_->application.managed();
    managed.get<WindowFactory>().reassert_overlay_topmost(*window, false);
    if (!folded)
        managed.get<WindowMemoryStore>().remember_window_geometry(
            overlay_memory_key(main_overlay, bridge::current_gameflow_phase(state), mayhem), rect);
    return rect;
}

}
