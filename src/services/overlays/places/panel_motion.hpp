#pragma once
#include <atomic>
#include <cstdint>
#include <optional>
#include <utility>
#include "base/core/async.hpp"
#include "platform/web_view/geometry.hpp"

// Where the main overlay's panels may be moved to, in the page's own pixels.
namespace tarnivel::overlays {

// Wholly inside the viewport; at its top left when the panel is larger.
LogicalPosition clamp_panel_origin(LogicalPosition wanted, LogicalSize panel, double scale, LogicalSize viewport);

// For a panel of any height: its header stays inside.
LogicalPosition clamp_header_panel_origin(LogicalPosition wanted, double width, double scale, LogicalSize viewport);

// After a change of scale by which the fixed point keeps its place on the panel.
LogicalPosition zoom_header_panel_origin(LogicalPosition origin, LogicalPosition fixed, double width, double old_scale,
                                         double new_scale, LogicalSize viewport);

// The Mayhem build panel while the main overlay is folded to a pill that stands at the anchor. The pill's width is
// given without the scale.
LogicalPosition clamp_workspace_panel_position(double content_width, double scale, LogicalPosition anchor,
                                               LogicalSize area);

// Hands the newest place of the pointer from the hook's thread to a drag. Older ones that weren't taken are dropped.
class WorkspaceDragPointer {
public:
    struct Position {
        std::uint64_t sequence = 0;  // of the drag
        int x = 0, y = 0;            // on the screen
        bool operator==(const Position&) const = default;
    };

    std::uint64_t next_workspace_drag_sequence() { return next_sequence_.fetch_add(1); }
    void publish_workspace_drag_pointer(const Position& position) { *newest_.lock() = position; }
    std::optional<Position> take() { return std::exchange(*newest_.lock(), std::nullopt); }

private:
    std::atomic<std::uint64_t> next_sequence_{1};
    Guarded<std::optional<Position>> newest_;
};

}
