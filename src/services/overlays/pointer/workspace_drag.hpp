#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/places/workspace.hpp"

namespace tarnivel::overlays {

// A panel that follows the mouse during a match: one of the main overlay's, or one in a window of its own.
struct WorkspaceDrag {
    std::string surface;
    std::string window;  // the panel's own; empty for one of the main overlay's
    std::string session;
    std::uint64_t epoch = 0;  // of the report that told of the panel
    std::string game_window;
    std::optional<std::int64_t> game_id;
    TimePoint started_at;

    // In logical pixels of the desktop, or in those of the main overlay's page
    LogicalPosition position;
    double scale = 1;
    LogicalSize base;  // the panel's size at a scale of 1
    LogicalSize viewport;

    // Where the pointer took hold, and the panel then
    int start_x = 0, start_y = 0;
    LogicalPosition origin;
    PhysicalPosition client;            // what the pixels are counted from on the screen
    double factor_x = 1, factor_y = 1;  // such pixels for each of the screen
};

// Moves the panels, and keeps where the player has left them. There is one drag at a time.
class WorkspaceDrags {
public:
    explicit WorkspaceDrags(const bridge::ServiceContext& context) : context_(context) {}

    // Nothing when the panel isn't there. A drag that was under way is given up.
    std::optional<WorkspaceDrag> begin_workspace_drag(std::string_view surface, int x, int y);
    std::optional<WorkspaceDrag> begin_workspace_drag_anywhere(int x, int y);  // whatever panel lies there

    // False when the panel can't follow: it has gone, or the match isn't looked at any more.
    bool move_workspace_drag(WorkspaceDrag& drag, int x, int y);
    bool scale_workspace_drag(WorkspaceDrag& drag, int x, int y, int wheel);  // a notch is 120

    void finish_workspace_drag(const WorkspaceDrag& drag);  // released: the place is kept
    void clear_workspace_drag();                            // given up: all panels go back
    void check_workspace_drag();                            // gives up one that has lost its match, or took too long
    bool is_dragging() const { return session_.lock()->has_value(); }

private:
    std::optional<WorkspaceDrag> begin(std::string_view surface, int x, int y);
    std::optional<WorkspaceDrag> find_window(int x, int y) const;
    std::optional<WorkspaceDrag> window_drag(std::string_view label, std::string_view surface, int x, int y) const;
    std::optional<WorkspaceDrag> find_panel(std::string_view surface, int x, int y) const;
    bool is_too_old(TimePoint started_at) const;
    bool workspace_drag_valid(const WorkspaceDrag& drag) const;
    std::optional<WorkspaceSurfaceReport> current_report() const;
    bool place_window(WorkspaceDrag& drag, const LogicalRect& rect);
    double own_height(const WorkspaceDrag& drag) const;
    Json remember(const WorkspaceDrag& drag) const;  // returns what the settings keep of it
    void emit_overlay_layout_motion(const WorkspaceDrag& drag, bool clear) const;
    Workspace* workspace() const;

    const bridge::ServiceContext context_;
    Guarded<std::optional<TimePoint>> session_;  // since when the present drag runs
};

}
