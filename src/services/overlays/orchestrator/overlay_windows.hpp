#pragma once
#include "base/game/game_phase.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/orchestrator/overlay_desktop.hpp"
#include "services/overlays/windows/window_factory.hpp"

namespace tarnivel::overlays {

// The real windows on the user's desktop.
class OverlayWindows : public OverlayDesktop {
public:
    explicit OverlayWindows(const bridge::ServiceContext& context);

    Visibility overlay_visibility_state(std::string_view label) const override;
    bool is_focused(std::string_view label) const override;
    std::optional<Placement> placement(std::string_view label) const override;
    Monitors monitors() const override;
    std::optional<LogicalRect> initial_overlay_rect(std::string_view label, GamePhase phase) override;
    bool overlay_host_failed(std::string_view label) const override;
    void offer_overlay_restart(GamePhase phase) override;
    Result<> create_overlay_window(std::string_view label, std::string page, const LogicalRect& rect) override;
    Result<> show_overlay_window(std::string_view label, bool click_through) override;
    Result<> hide_if_visible(std::string_view label) override;
    bool is_any_overlay_visible() const override;
    void end_overlay_windows() override { factory_.end_overlay_windows(); }
    Result<> apply_overlay_mouse_policy(std::string_view label, bool ignore) override;
    void reassert_overlay_topmost(std::string_view label) override;
    AppliedPolicies reapply_overlay_mouse_policies(bool force_all) override;
    // The two overloads differ only in their unit: LogicalRect is in logical pixels, Bounds in
    // physical ones. The argument's type picks the unit, so pass a typed value.
    void move_to(std::string_view label, const LogicalRect& rect) override;
    void move_to(std::string_view label, const Bounds& bounds) override;
    void set_minimum_size(std::string_view label, std::optional<LogicalSize> size) override;
    void evaluate(std::string_view label, std::string script) override;
    bool emit_to_window(std::string_view label, std::string_view channel, const Json& argument) override;

private:
    Result<WebWindow> window(std::string_view label) const;

    // Held by value, so the caller's own context may go; the services it refers to must remain.
    const bridge::ServiceContext context_;
    WindowFactory& factory_;
};

}
