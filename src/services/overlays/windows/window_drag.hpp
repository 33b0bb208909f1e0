#pragma once
#include <functional>
#include <optional>
#include "base/core/async.hpp"
#include "platform/system/pointer.hpp"
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"

// Overlay windows that the user moves with the mouse during a draft. The window manager doesn't know them, so it can't
// do that.
namespace tarnivel::overlays {

// One drag, from the press on the window to the release.
class WindowDrag {
public:
    WindowDrag(const bridge::BridgeState& state, WebWindow window, const Bounds& place, PointerReader read_pointer,
               const PointerState& start);

    struct Motion {
        PointerState pointer;
        int dx = 0, dy = 0;  // since the press
        bool begun = false;  // it was more than a click: the pointer has been far enough from the press once
        bool released = false;
    };
    // Waits for the next one. Nothing when the drag was given up, by Escape or because the draft is over, or has taken
    // too long.
    std::optional<Motion> next(const Scope& scope);

    const WebWindow& window() const { return window_; }
    const Bounds& start() const { return place_; }  // where the window was

private:
    const bridge::BridgeState& state_;
    const WebWindow window_;
    const Bounds place_;
    const PointerReader read_pointer_;
    const PointerState pressed_;
    const double threshold_;
    std::optional<TimePoint> end_;
    bool begun_ = false;
};

// Lets one drag run at a time. One managed object.
class WindowDrags {
public:
    explicit WindowDrags(const bridge::ServiceContext& context, std::function<PointerReader()> watch = watch_pointer)
        : context_(context), watch_pointer_(std::move(watch)) {}

    // The function runs on a task of its own. Fails when the mouse isn't pressed on the window. Nothing happens while
    // another drag runs.
    Result<> begin(const WebWindow& window, std::function<void(WindowDrag&, const Scope&)> follow);

private:
    const bridge::ServiceContext context_;
    const std::function<PointerReader()> watch_pointer_;
    Guarded<Task> running_;
};

std::optional<Bounds> window_outer_bounds(const WebWindow& window);
bool contains_point(const Bounds& bounds, int x, int y);

}
