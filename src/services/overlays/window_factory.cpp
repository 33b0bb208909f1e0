/*
 * Answers the calls that make, show, hide and stack overlay windows by handing a description of
 * the feature to missing and passing on what it yields, whatever the arguments. The mouse policy
 * and the smallest size, by contrast, are worked out here from the label and a few flags. Those
 * two are free functions that keep no state, so they can be called in any order.
 */
#include "services/overlays/window_factory.hpp"
#include "base/core/missing.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/overlays/labels.hpp"

namespace tarnivel::overlays {

WindowFactory::WindowFactory(const bridge::ServiceContext& context, std::function<bool()> is_launcher_active)
    : context_(context), is_launcher_active_(std::move(is_launcher_active)), native_calls_(context.bridge.clock()) {}

Result<WebWindow> WindowFactory::create_overlay_window(std::string_view, std::string, const LogicalRect&) {
    return missing<"overlays: making windows">();
}

Result<> WindowFactory::show_overlay_window(const WebWindow&, bool) { return missing<"overlays: showing windows">(); }
Result<> WindowFactory::hide_overlay_window(const WebWindow&) { return missing<"overlays: hiding windows">(); }
Result<> WindowFactory::hide_if_visible(const WebWindow&) { return missing<"overlays: hiding windows">(); }
Result<> WindowFactory::hide_registered_overlay_window(std::string_view) {
    return missing<"overlays: hiding windows">();
}

Result<> WindowFactory::apply_overlay_mouse_policy(const WebWindow&, bool) {
    return missing<"overlays: mouse policy">();
}
WindowFactory::AppliedPolicies WindowFactory::reapply_overlay_mouse_policies(bool) {
    return missing<"overlays: mouse policy", AppliedPolicies>();
}

void WindowFactory::reassert_overlay_topmost(const WebWindow&, bool) { missing<"overlays: staying on top">(); }
Result<> WindowFactory::set_overlay_topmost(const WebWindow&, bool) { return missing<"overlays: staying on top">(); }
bool WindowFactory::overlay_should_stay_on_top(std::string_view) const { return true; }

// One reason is enough for true. Only a visible window that isn't in-game only gets false, and
// only while main_mouse_ignored is false; a hidden one gets true whatever its label.
bool overlay_mouse_policy_for(std::string_view label, bool visible, bool main_mouse_ignored) {
    return main_mouse_ignored || !visible || is_ingame_only_overlay(label);
}

LogicalSize min_size_for_label(std::string_view label) {
    if (draft_panel_from_label(label)) return {320, 400};
    if (label == "overlay-lane") return {320, 300};
    // Lower than the default height of 80, so this label needs its own case to be allowed down to
    // 24.
    if (label == "overlay-bp-queue") return {240, 24};
    return {120, 80};
}

}
