#pragma once
#include <string_view>
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/places/panel_rects.hpp"

namespace tarnivel::overlays {

// The main overlay's window as a whole follows the mouse, in matches where it doesn't cover the game. The pointer is in
// pixels of the screen.
class MainOverlayDrag {
public:
    // Nothing when the window isn't there, or can't be moved in this match.
    static std::optional<MainOverlayDrag> begin_overlay_main_drag(const bridge::ServiceContext& context, int x, int y,
                                                                  std::string_view button);

    // Both are false when the drag can't go on.
    bool move(int x, int y);
    bool scale(int x, int y, int wheel);  // a notch is 120

private:
    struct Place {
        LogicalRect rect;
        double scale = 1;  // physical pixels for each logical one
    };
    static std::optional<Place> hit_test_overlay_main(const bridge::ServiceContext& context, int x, int y);

    MainOverlayDrag(const bridge::ServiceContext& context, const Place& start, int x, int y)
        : context_(&context), start_(start), x_(x), y_(y) {}
    std::optional<LogicalRect> apply(const LogicalRect& wanted) const;

    const bridge::ServiceContext* context_;
    Place start_;  // when the pointer was here
    int x_, y_;
};

// The nearest place that the dragged window may have on the game's monitor.
LogicalRect dragged_main_overlay_rect(const LogicalRect& wanted, const LogicalRect& area,
                                      const std::optional<SizeBounds>& sizes);  // none: it keeps its own

}
