#pragma once
#include <functional>
#include <optional>
#include "services/overlays/pointer/main_overlay_drag.hpp"
#include "services/overlays/pointer/press_routing.hpp"
#include "services/overlays/pointer/workspace_drag.hpp"

namespace tarnivel::overlays {

// Turns presses on the overlay's surfaces into drags. Belongs to one thread.
class DragController {
public:
    struct Parts {
        WorkspaceDrags& drags;
        WorkspaceDragPointer& pointer;
        Clock& clock;
        std::function<bool(const DragPress&)> is_current;  // the surfaces that the press was on are still there
        std::function<std::optional<MainOverlayDrag>(int x, int y)> hold_main_overlay;
    };
    explicit DragController(Parts parts) : parts_(std::move(parts)) {}

    void press(const DragPress& press);
    void release(const DragRelease& release);
    void tick();  // follows the pointer, and gives up what has lost its ground
    bool workspace_drag_active() const { return active_.has_value(); }

    static constexpr Duration between_moves = 16ms;

private:
    struct Active {
        DragPress press;
        std::variant<WorkspaceDrag, MainOverlayDrag> drag;
        TimePoint pressed_at, moved_at;
        int x = 0, y = 0;  // where the panel was last moved to
    };
    bool is_allowed(const Active& active) const;
    std::optional<decltype(Active::drag)> take_hold(const DragPress& press) const;
    void move(Active& active, int x, int y);

    const Parts parts_;
    std::optional<Active> active_;
};

}
