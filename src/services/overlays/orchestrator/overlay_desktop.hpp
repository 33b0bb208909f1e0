#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/game/game_phase.hpp"
#include "platform/web_view/geometry.hpp"
#include "services/overlays/places/monitor_areas.hpp"

namespace tarnivel::overlays {

// The overlay windows and the desktop as the overlays' rules handle them: by label, and without waiting. Tests bring a
// desktop of their own.
class OverlayDesktop {
public:
    virtual ~OverlayDesktop() = default;

    enum class Visibility { missing, hidden, visible };
    virtual Visibility overlay_visibility_state(std::string_view label) const = 0;
    virtual bool is_focused(std::string_view label) const = 0;
    struct Placement {
        LogicalRect rect;
        double scale = 1;  // physical pixels for each logical one
    };
    virtual std::optional<Placement> placement(std::string_view label) const = 0;
    virtual Monitors monitors() const = 0;

    // Where the window belongs; nothing while that isn't known.
    virtual std::optional<LogicalRect> initial_overlay_rect(std::string_view label, GamePhase phase) = 0;

    // A window that could not be made stays away for this run; later the user is offered a new start.
    virtual bool overlay_host_failed(std::string_view label) const = 0;
    virtual void offer_overlay_restart(GamePhase phase) = 0;

    // Hidden at first, and without the mouse.
    virtual Result<> create_overlay_window(std::string_view label, std::string page, const LogicalRect& rect) = 0;
    virtual Result<> show_overlay_window(std::string_view label, bool click_through) = 0;
    virtual Result<> hide_if_visible(std::string_view label) = 0;

    // All of them go, and with them the process of their pages; what is made afterwards has a new one.
    virtual bool is_any_overlay_visible() const = 0;
    virtual void end_overlay_windows() = 0;

    // The mouse and the stacking order of a window that is shown.
    virtual Result<> apply_overlay_mouse_policy(std::string_view label, bool ignore) = 0;
    virtual void reassert_overlay_topmost(std::string_view label) = 0;
    struct AppliedPolicies {
        std::vector<std::string> applied, failed;  // labels
    };
    virtual AppliedPolicies reapply_overlay_mouse_policies(bool force_all) = 0;

    // Best effort: the next pass finds out what a window that couldn't be moved looks like.
    virtual void move_to(std::string_view label, const LogicalRect& rect) = 0;
    virtual void move_to(std::string_view label, const Bounds& bounds) = 0;
    virtual void set_minimum_size(std::string_view label, std::optional<LogicalSize> size) = 0;  // none: the usual one
    virtual void evaluate(std::string_view label, std::string script) = 0;

    // For the window's page; false when it wasn't sent. Channels are short names, see services/bridge/bridge.hpp.
    virtual bool emit_to_window(std::string_view label, std::string_view channel, const Json& argument) = 0;
};

}
