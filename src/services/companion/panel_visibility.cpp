/*
 * Carries out wishes to show or hide a window by its key. A key outside the panel table changes
 * only the record and the window layers; a panel goes on to open or close. Opening prepares the
 * window, records it as visible, applies the layers and only then shows it. Once preparing has
 * begun, a failure hides the panel again and comes back as an error that names the step. One
 * keyboard turn, taken at the start, covers the whole request.
 */
#include "services/companion/panel_visibility.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/companion/window_layers.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::panels"};

}

Result<> PanelVisibility::set(std::string_view wanted_key, bool visible, SurfacePatch patch, std::string_view reason) {
    const auto turn = parts_.windows.keyboard().begin_turn();
    const std::string_view key = trim(wanted_key);
    // Only a blank reason is replaced; any other is passed on untrimmed.
    if (trim(reason).empty()) reason = "panel_visibility_patch";
    const PanelWindow* const panel = find_panel(key);
    // Refused before anything changes. Hiding the menu or the text box still works while the
    // blocking panel is recorded as shown.
    if (visible && (panel == &menu_panel || panel == &input_panel) &&
        parts_.store.read([](const RuntimeRecord& record) { return record.shell.shows(blocking_panel.key); }))
        return fail("companion_blocking_panel_active");
    patch.visible = visible;
    if (!panel) {
        update_companion_shell_surface(parts_.store, key, patch, reason);
        apply_companion_window_layers(parts_.desktop, parts_.store, reason);
        return {};
    }
    // The table overrules the caller: the menu is always focusable, the reply and blocking panels
    // never. Only the text box keeps what the patch asks for.
    if (panel->focusable) patch.focusable = panel->focusable;
    return visible ? open(*panel, patch, reason) : close(*panel, patch, reason);
}

Result<> PanelVisibility::open(const PanelWindow& panel, const SurfacePatch& patch, std::string_view reason) {
    PanelWindows& windows = parts_.windows;
    if (&panel == &reply_panel) return fail("companion_reply_panel_visibility_native_owned");
    // An unset focusable is not false, so such a patch still ends in a request for the keyboard.
    const bool is_only_read = &panel == &input_panel && patch.focusable == false;
    if (is_only_read && parts_.desktop.visibility(panel.label) == CompanionDesktop::Visibility::visible) {
        update_companion_shell_surface(parts_.store, panel.key, patch, reason);
        return windows.keyboard().give_back(reason);
    }
    if (&panel == &menu_panel) windows.keyboard().cancel_input_focus("menu_panel_requested");
    if (auto made = windows.prepare(panel); !made) return fail_to_open(panel, "visibility", made.error());
    if (&panel == &blocking_panel)
        if (auto hidden = hide_others(); !hidden) return fail_to_open(panel, "interaction_hide", hidden.error());

    // The layers are applied with the store at hand, so the record has to say visible first. A
    // panel that gets no layer is not shown.
    update_companion_shell_surface(parts_.store, panel.key, patch, reason);
    const Json layers = apply_companion_window_layers(parts_.desktop, parts_.store, reason);
    if (!has_layer(layers, panel.label)) return fail_to_open(panel, "layer");
    if (auto shown = windows.show(panel); !shown) return fail_to_open(panel, "show", shown.error());
    if (&panel == &input_panel && !is_only_read) windows.keyboard().request_input_focus(reason);
    return {};
}

Result<> PanelVisibility::fail_to_open(const PanelWindow& panel, std::string_view step,
                                       const std::optional<Error>& cause) {
    // Hiding comes first, so that its own failure can be added to the text. If showing the menu
    // fails with x, the result is companion_menu_panel_show_failed:x, followed by
    // :rollback_hide_failed: and the second error if the menu can't be hidden either.
    const auto hidden = parts_.windows.take_back(panel, step);
    return fail(fmt::format("companion_{}_{}_failed{}{}", panel.key, step, cause ? ":" + cause->text() : "",
                            hidden ? "" : ":rollback_hide_failed:" + hidden.error().text()));
}

Result<> PanelVisibility::close(const PanelWindow& panel, const SurfacePatch& patch, std::string_view reason) {
    const std::string failure = fmt::format("{}_hide_failed", panel.key);
    const auto hidden = parts_.windows.put_away(panel, {reason, failure, patch});
    // The layers are applied either way; after a failed hide the record still says visible, and
    // the failure is the reason given.
    apply_companion_window_layers(parts_.desktop, parts_.store, hidden ? reason : failure);
    if (!hidden) return fail(fmt::format("companion_{}:{}", failure, hidden.error().text()));
    return {};
}

Result<> PanelVisibility::hide_others() {
    constexpr std::pair<const PanelWindow*, std::string_view> others[] = {
        {&input_panel, "input"}, {&menu_panel, "menu"}, {&reply_panel, "reply"}};
    // Stops at the first panel that can't be hidden. Those hidden before it stay hidden, since the
    // caller takes back only the blocking panel.
    for (const auto& [panel, name] : others)
        TRY(in(fmt::format("hide {} before companion blocking panel", name),
               parts_.windows.put_away(*panel, {.reason = "blocking_panel_requested",
                                                .failure = fmt::format("blocking_panel_{}_hide_failed", name)})));
    return {};
}

void PanelVisibility::open_for_typing_soon() {
    // The task keeps a pointer to this object, which must outlive it. With nobody waiting, an
    // error such as the active blocking panel ends in the log.
    parts_.tasks.start("companion chat", [this](const Scope&) {
        if (auto opened =
                set(input_panel.key, true, {.focusable = true, .click_through = false}, "shortcut_invoke_chat");
            !opened)
            log::warn(target, "companion invoke-chat shortcut could not open input panel",
                      {{"error", opened.error().text()}});
    });
}

}
