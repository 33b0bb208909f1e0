/*
 * Puts the calls of CompanionDesktop into effect on actual web windows. A label names the window
 * in nearly each call, and window() turns that label into a WebWindow. The object keeps nothing
 * but its service context, so no window's state is remembered here between two calls.
 */
#pragma once
#include "platform/web_view/web_window.hpp"
#include "services/bridge/service_context.hpp"
#include "services/companion/companion_desktop.hpp"

namespace tarnivel::companion {

// The real one
class NativeDesktop : public CompanionDesktop {
public:
    explicit NativeDesktop(const bridge::ServiceContext& context) : context_(context) {}

    // Callers rely on three different answers: PanelKeyboard gives up its effort when the window
    // is missing, but cancels it when the window is merely hidden.
    Visibility visibility(std::string_view label) const override;
    bool is_focused(std::string_view label) const override;
    bool is_always_on_top(std::string_view label) const override;
    std::optional<Placement> placement(std::string_view label) const override;
    Monitors monitors() const override { return overlays::current_monitors(); }

    Result<> create(const Surface& surface, std::string_view persona, const LogicalRect& rect,
                    Followers followers) override;
    Result<> show(std::string_view label) override;
    Result<> hide(std::string_view label) override;
    Result<> close(std::string_view label) override;

    Result<> set_minimum_size(std::string_view label, std::optional<LogicalSize> size) override;
    Result<> move(std::string_view label, LogicalPosition position) override;
    Result<> resize(std::string_view label, LogicalSize size) override;
    // PanelKeyboard::give_back() switches this off and on again to make the window let go of the
    // keyboard, so the order of the two calls matters.
    Result<> set_takes_focus(std::string_view label, bool on) override;
    Result<> focus(std::string_view label) override;
    Result<> start_dragging(std::string_view label) override;

    Result<> set_click_through(std::string_view label, bool on) override;
    Result<> set_clickable_areas(std::string_view label, std::vector<Bounds> areas) override;
    Result<> set_visible_areas(std::string_view label, std::optional<std::vector<Bounds>> areas) override;
    std::optional<LogicalPosition> pointer() const override;

    Result<> set_always_on_top(std::string_view label, bool on) override;
    Result<> stay_below(std::string_view label, WindowId other) override;
    std::optional<WindowId> native_handle(std::string_view label) const override;
    // Takes an id, as stay_below() does, and not a label.
    bool exists(WindowId other) const override { return find_window(other).has_value(); }

    Result<> announce_showing(std::string_view label) override;
    Result<> tell(std::string_view label, std::string_view channel, Json value) override;

private:
    WebWindow window(std::string_view label) const;

    // A copy, so the object given to the constructor need not outlive this one. Being const, it
    // also rules out assignment.
    const bridge::ServiceContext context_;
};

}
