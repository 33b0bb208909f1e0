/*
 * Follows the pointer while an overlay window is dragged during champion select.
 * WindowDrags::begin checks that the button is held over the window and starts a task, in which
 * the given follower calls next() for each step. An empty step ends the drag; one drag runs at a
 * time.
 */
#include "services/overlays/windows/window_drag.hpp"
#include <algorithm>
#include "services/bridge/gameflow.hpp"

namespace tarnivel::overlays {

namespace {

constexpr Duration between_steps = 16ms, longest_drag = 15s;
constexpr double least_distance = 10;

double squared(double value) { return value * value; }

}

WindowDrag::WindowDrag(const bridge::BridgeState& state, WebWindow window, const Bounds& place,
                       PointerReader read_pointer, const PointerState& start)
    : state_(state),
      window_(std::move(window)),
      place_(place),
      read_pointer_(std::move(read_pointer)),
      pressed_(start),
      threshold_(least_distance * std::max(window_.scale().value_or(1), 1.0)) {}

std::optional<WindowDrag::Motion> WindowDrag::next(const Scope& scope) {
    // The first call sets the time limit and doesn't wait; later ones pause between steps and give
    // nothing once the pause is cut short.
    if (!end_)
        end_ = scope.clock().now() + longest_drag;
    else if (!scope.until(*end_).sleep(between_steps))
        return {};
    if (bridge::current_gameflow_phase(state_) != GamePhase::champ_select) return {};
    const auto pointer = read_pointer_();
    if (!pointer || pointer->escape_down) return {};

    // Offsets are measured from the press, not from the last step, so skipped steps add no error.
    // Once the threshold is reached the drag stays begun, even if the pointer returns: 9 and 5
    // give 106, enough for a threshold of 10.
    const int dx = pointer->x - pressed_.x, dy = pointer->y - pressed_.y;
    begun_ = begun_ || squared(dx) + squared(dy) >= squared(threshold_);
    // Releasing the button still yields a step, flagged by the last value, so the follower can
    // finish and has to stop by itself.
    return Motion{*pointer, dx, dy, begun_, !pointer->primary_down};
}

Result<> WindowDrags::begin(const WebWindow& window, std::function<void(WindowDrag&, const Scope&)> follow) {
    PointerReader read_pointer = watch_pointer_();
    const auto pointer = read_pointer();
    if (!pointer) return fail("cursor_unavailable");
    const auto place = window_outer_bounds(window);
    if (!place) return fail("draft_team_bounds_unavailable");
    if (!pointer->primary_down || !contains_point(*place, pointer->x, pointer->y))
        return fail("draft_team_drag_not_pressed");

    // The lock is held until the new task is stored, so two calls can't both start one. A call
    // during a running drag succeeds without effect.
    const auto running = running_.lock();
    if (running->running()) return {};
    auto drag = std::make_shared<WindowDrag>(context_.bridge, window, *place, std::move(read_pointer), *pointer);
    *running = context_.tasks.start("overlay window drag",
                                    [drag, follow = std::move(follow)](const Scope& scope) { follow(*drag, scope); });
    return {};
}

std::optional<Bounds> window_outer_bounds(const WebWindow& window) {
    const auto position = window.outer_position();
    const auto size = window.outer_size();
    if (!position || !size) return {};
    return Bounds{position->x, position->y, size->width, size->height};
}

// Right and bottom edges lie outside: with x 100 and width 50, 149 is in and 150 is out.
bool contains_point(const Bounds& bounds, int x, int y) {
    return x >= bounds.x && x < bounds.x + bounds.width && y >= bounds.y && y < bounds.y + bounds.height;
}

}
