/*
 * Fulfils the OverlayDesktop interface with the application's windows and the WindowFactory. Apart
 * from calls that the factory answers itself, a method looks its window up by label at the time of
 * the call and keeps no handle, so a window that has gone in the meantime is simply not found.
 * Queries then give a neutral answer, methods with a Result pass the error on, and moves and
 * scripts do nothing. The rules that decide when to call these methods are elsewhere; here is only
 * the translation.
 */
#include "services/overlays/orchestrator/overlay_windows.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/player_inspector.hpp"
#include "services/overlays/windows/window_placement.hpp"

namespace tarnivel::overlays {

// The factory is looked up once and kept by reference, so it has to be among the managed objects
// before this one is made.
OverlayWindows::OverlayWindows(const bridge::ServiceContext& context)
    : context_(context), factory_(context.application.managed().get<WindowFactory>()) {}

// Turns an absent window into an error that names the label. TRY hands that error to the caller,
// while the best-effort methods only test for it.
Result<WebWindow> OverlayWindows::window(std::string_view label) const {
    if (auto found = context_.application.window(label)) return *found;
    return fail(fmt::format("overlay window not registered: {}", label));
}

OverlayDesktop::Visibility OverlayWindows::overlay_visibility_state(std::string_view label) const {
    const auto found = context_.application.window(label);
    // A window that can't say whether it is visible is treated like one that doesn't exist; the
    // error's text is dropped.
    const auto visible = found ? found->is_visible() : fail("missing");
    if (!visible) return Visibility::missing;
    return *visible ? Visibility::visible : Visibility::hidden;
}

bool OverlayWindows::is_focused(std::string_view label) const {
    const auto found = context_.application.window(label);
    // An unanswered question counts as not focused.
    return found && found->is_focused().value_or(false);
}

std::optional<OverlayDesktop::Placement> OverlayWindows::placement(std::string_view label) const {
    const auto found = context_.application.window(label);
    // Relies on window_logical_rect giving nothing for an absent window, since found is
    // dereferenced right after the check.
    const auto rect = window_logical_rect(found);
    if (!rect) return {};
    // An unreadable scale becomes 1, and a reading of 0 becomes 0.1, so whoever divides by it has
    // a positive number.
    return Placement{*rect, std::max(found->scale().value_or(1), 0.1)};
}

Monitors OverlayWindows::monitors() const { return current_monitors(); }

std::optional<LogicalRect> OverlayWindows::initial_overlay_rect(std::string_view label, GamePhase phase) {
    return overlays::initial_overlay_rect(context_, label, phase);
}

bool OverlayWindows::overlay_host_failed(std::string_view label) const {
    return factory_.host_failures().overlay_host_failed(label);
}
void OverlayWindows::offer_overlay_restart(GamePhase phase) { factory_.host_failures().offer_overlay_restart(phase); }

Result<> OverlayWindows::create_overlay_window(std::string_view label, std::string page, const LogicalRect& rect) {
    // When the factory fails, TRY leaves here and no listener is installed.
    const WebWindow made = TRY(factory_.create_overlay_window(label, std::move(page), rect));
    install_overlay_memory_listener(context_, made);
    // A window can be destroyed without having been hidden first. The holder is then released
    // here, as hide_overlay_by_label does on the ordinary way. The listener captures the bridge
    // and not this object, so the bridge must outlive the window.
    if (label == "overlay-draft-team")
        made.on_event([&bridge = context_.bridge](const WebWindow& window, WindowEvent& event) {
            if (event.kind == WindowEvent::Kind::destroyed)
                bridge::set_player_inspector_holder(bridge, window.label(), false);
        });
    // Nothing is lost when this fails: it is applied again before the window appears.
    static_cast<void>(factory_.apply_overlay_mouse_policy(made, true));
    return {};
}

Result<> OverlayWindows::show_overlay_window(std::string_view label, bool click_through) {
    // An unknown label returns the lookup's error, and the factory isn't called.
    return factory_.show_overlay_window(TRY(window(label)), click_through);
}

Result<> OverlayWindows::hide_if_visible(std::string_view label) {
    return factory_.hide_registered_overlay_window(label);
}

bool OverlayWindows::is_any_overlay_visible() const {
    // A window whose state can't be read counts as hidden, and with no windows at all the answer
    // is false.
    return std::ranges::any_of(factory_.overlay_windows(),
                               [](const WebWindow& window) { return window.is_visible().value_or(false); });
}

Result<> OverlayWindows::apply_overlay_mouse_policy(std::string_view label, bool ignore) {
    return factory_.apply_overlay_mouse_policy(TRY(window(label)), ignore);
}

void OverlayWindows::reassert_overlay_topmost(std::string_view label) {
    if (const auto found = window(label)) factory_.reassert_overlay_topmost(*found, true);
}

OverlayDesktop::AppliedPolicies OverlayWindows::reapply_overlay_mouse_policies(bool force_all) {
    auto [applied, failed] = factory_.reapply_overlay_mouse_policies(force_all);
    // The bound names are lvalues, so without the moves both lists would be copied. Their order
    // has to match the fields of AppliedPolicies.
    return {std::move(applied), std::move(failed)};
}

// Works in logical pixels. The size is set even when setting the position has failed, for neither
// result is looked at.
void OverlayWindows::move_to(std::string_view label, const LogicalRect& rect) {
    const auto found = window(label);
    if (!found) return;
    static_cast<void>(apply_window_logical_position(context_, *found, {rect.x, rect.y}));
    static_cast<void>(apply_window_logical_size(context_, *found, {rect.width, rect.height}));
}

// The same in physical pixels, with no conversion: at a scale of 1.5, 100 logical pixels are 150
// of these.
void OverlayWindows::move_to(std::string_view label, const Bounds& bounds) {
    const auto found = window(label);
    if (!found) return;
    static_cast<void>(apply_window_physical_position(context_, *found, {bounds.x, bounds.y}));
    static_cast<void>(apply_window_physical_size(context_, *found, {bounds.width, bounds.height}));
}

void OverlayWindows::set_minimum_size(std::string_view label, std::optional<LogicalSize> size) {
    // An empty size brings back the label's usual minimum instead of removing the limit, which is
    // how a smaller minimum is undone.
    if (const auto found = window(label))
        static_cast<void>(found->set_minimum_size(size.value_or(min_size_for_label(label))));
}

void OverlayWindows::evaluate(std::string_view label, std::string script) {
    if (const auto found = window(label)) static_cast<void>(found->evaluate(std::move(script)));
}

bool OverlayWindows::emit_to_window(std::string_view label, std::string_view channel, const Json& argument) {
    // False also covers a window that isn't open, so the caller needn't look for it first.
    return bridge::emit_if_open(context_.application, label, channel, argument);
}

}
