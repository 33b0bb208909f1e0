/*
 * Makes, places, shows, hides and moves the panels' windows, and keeps the record in step with
 * them. place_of works out the rectangle from the figure, the area around it and a height; prepare
 * uses it before a panel opens, and follow_figure while it stays open. Both put_away and take_back
 * record a panel as visible if it could not be hidden, so the record follows the screen. What is
 * told to the pages is best effort: a failure there is dropped.
 */
#include "services/companion/panel_windows.hpp"
#include <fmt/ranges.h>
#include "base/core/log.hpp"
#include "services/companion/window_layers.hpp"

namespace tarnivel::companion {

namespace {

constexpr log::Target target{"tarnivel_app_lib::companion::panels"};
using Visibility = CompanionDesktop::Visibility;

constexpr auto figure_settles = 16ms;

std::string step(std::string_view doing, const PanelWindow& panel) { return fmt::format("{} {}", doing, panel.name); }

}

Result<> PanelWindows::prepare(const PanelWindow& panel, Figure figure) {
    // By default a panel opens only beside a figure that is on screen. With may_be_missing,
    // place_of falls back to the spot where the figure would first stand.
    if (figure == Figure::must_be_seen && parts_.desktop.visibility(pet) != Visibility::visible)
        return fail("companion_anchor_not_open");
    const bool is_menu = &panel == &menu_panel;  // which opens small, whatever it was
    const PanelPlace place = place_of(panel, is_menu ? panel.least.height : height_of(panel));
    const bool exists = parts_.desktop.visibility(panel.label) != Visibility::missing;
    // A missing window is created right at its place. One without a side or a recorded layout,
    // such as the blocking panel, goes through fit, which restores the old bounds on failure. The
    // rest go through put, which restores nothing.
    if (!exists)
        TRY(in(step("failed to build", panel), create(panel, place.rect)));
    else if (place.side.empty() || !panel.layout)
        TRY(fit(panel, place.rect, step("existing", panel) + (is_menu ? " compact open" : "")));
    else
        TRY(put(panel, place.rect, "reposition existing", "resize existing"));

    if (is_menu) {
        constexpr std::string_view reason = "menu_panel_open_compact";
        // Replaces whatever size the menu had with the height that the placement returned, which
        // is not necessarily the 280 asked for. Its side is not noted here, unlike that of the
        // other panels with a layout.
        parts_.store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
            record.shell.resize_panel(Panel::menu, {"compact", place.rect.height, place.rect.height}, {reason, now_ms});
        });
        tell_menu_layout("compact", reason);
    } else if (panel.layout) {
        note_side(panel, place.side, fmt::format("{}_{}", panel.key, exists ? "reused" : "created"));
    }
    return {};
}

Result<> PanelWindows::create(const PanelWindow& panel, const LogicalRect& rect) {
    // Only the text box and the menu have something to do when they are left. Their callbacks keep
    // a pointer to this object, so it must outlive the windows.
    std::function<void()> left = [] {};
    if (&panel == &input_panel) left = [this] { keyboard_.leave_input_panel(); };
    if (&panel == &menu_panel) left = [this] { keyboard_.leave_menu_panel(); };
    const std::string persona = parts_.store.read([](const RuntimeRecord& record) { return record.session.persona; });
    // The result of find_surface is dereferenced at once, so each panel's label needs an entry
    // there.
    return parts_.desktop.create(*find_surface(panel.label), persona, rect, {.moved = [] {}, .left = std::move(left)});
}

Result<> PanelWindows::show(const PanelWindow& panel) {
    // Showing never creates a window; prepare has to come first.
    if (parts_.desktop.visibility(panel.label) == Visibility::missing)
        return fail(fmt::format("companion_{}_missing", panel.key));
    TRY(in(step("show", panel), parts_.desktop.show(panel.label)));
    static_cast<void>(parts_.desktop.announce_showing(panel.label));
    // Only the menu gets the keyboard as part of being shown. If that fails, show fails although
    // the window is already up, and the caller has to hide it with take_back. For the text box,
    // the caller asks for the keyboard afterwards.
    return &panel == &menu_panel ? in(step("focus", panel), keyboard_.give(panel.label)) : Result<>();
}

Result<> PanelWindows::hide(const PanelWindow& panel) {
    // Comes before the check for a missing window, so a waiting focus request is dropped even when
    // there is nothing to hide.
    if (&panel == &input_panel) keyboard_.cancel_input_focus("input_panel_hide_requested");
    if (parts_.desktop.visibility(panel.label) == Visibility::missing) return {};
    return in(step("hide", panel), parts_.desktop.hide(panel.label));
}

Result<> PanelWindows::put_away(const PanelWindow& panel, PutAway how) {
    auto hidden = hide(panel);
    if (!hidden) {
        // The panel is still on screen, so the record keeps it visible with the failure as its
        // reason, and the caller's patch is not applied.
        store_panel_visibility(parts_.store, panel, true, how.failure);
        return hidden;
    }
    how.patch.visible = false;
    if (panel.focusable) how.patch.focusable = panel.focusable;
    update_companion_shell_surface(parts_.store, panel.key, how.patch, how.reason);
    // Only after the panel is really hidden; a failed hide leaves the pending reply alone.
    if (&panel == &reply_panel) parts_.store.pending_reply().clear();
    return {};
}

Result<> PanelWindows::take_back(const PanelWindow& panel, std::string_view step) {
    auto hidden = hide(panel);
    // If showing the menu failed, the reason is menu_panel_show_failed once it is hidden again, or
    // menu_panel_show_rollback_failed if it stays visible.
    store_panel_visibility(parts_.store, panel, !hidden,
                           fmt::format("{}_{}_{}", panel.key, step, hidden ? "failed" : "rollback_failed"));
    // Opening may already have applied layers that count this panel as visible, so they are
    // applied again from the corrected record.
    apply_companion_window_layers(parts_.desktop, parts_.store, fmt::format("{}_{}_rollback", panel.key, step));
    return hidden;
}

PanelPlace PanelWindows::place_of(const PanelWindow& panel, double height) const {
    const Monitors monitors = parts_.desktop.monitors();
    const auto figure = parts_.desktop.placement(pet);
    const LogicalRect anchor =
        figure ? figure->rect : initial_pet_window_bounds(monitors, figure_left_at(parts_.memories, pet, monitors));
    LogicalRect area = figure ? figure_area(monitors, anchor) : first_figure_area(monitors);
    // Below that, the game has its map and the player's abilities, which he needs while he writes.
    constexpr double share_above_controls = 0.6;
    const bool is_playing = parts_.store.read([](const RuntimeRecord& record) { return record.presence.inGame; });
    // Only the height shrinks, so the area loses its lower part: of 1000 units, the upper 600
    // remain for the text box.
    if (is_playing && &panel == &input_panel) area.height *= share_above_controls;
    // The width is always the panel's least one; only the height varies.
    return panel.place(anchor, area, {panel.least.width, height});
}

double PanelWindows::height_of(const PanelWindow& panel) const {
    if (!panel.layout) return panel.least.height;
    return parts_.store.read(
        [&](const RuntimeRecord& record) { return record.shell.layout(*panel.layout).applied_height(); });
}

Result<> PanelWindows::put(const PanelWindow& panel, const LogicalRect& rect, std::string_view move,
                           std::string_view resize) {
    // Moves first and stops at a failure, so a window that can't be resized stays at its new place
    // with its old size.
    TRY(in(step(move, panel), parts_.desktop.move(panel.label, {rect.x, rect.y})));
    return in(step(resize, panel), parts_.desktop.resize(panel.label, {rect.width, rect.height}));
}

Result<> PanelWindows::fit(const PanelWindow& panel, const LogicalRect& rect, std::string_view name) {
    CompanionDesktop& desktop = parts_.desktop;
    // Read before anything changes, as this is what a failure goes back to.
    const auto before = desktop.placement(panel.label);
    auto fitted = in(fmt::format("resize {}", name), desktop.resize(panel.label, {rect.width, rect.height}));
    if (fitted) fitted = in(fmt::format("reposition {}", name), desktop.move(panel.label, {rect.x, rect.y}));
    // Without the old placement there is nothing to go back to, so the first error is returned as
    // it is.
    if (fitted || !before) return fitted;

    std::vector<std::string> failures;
    const auto restore = [&](std::string_view what, const Result<>& restored) {
        if (!restored) failures.push_back(fmt::format("{}:{}", what, restored.error().text()));
    };
    // Both are tried even if the first fails, to bring back as much as possible. The result is a
    // failure in any case: the first error alone, or with an ending such as
    // :rollback_failed:size:a|position:b.
    restore("size", desktop.resize(panel.label, {before->rect.width, before->rect.height}));
    restore("position", desktop.move(panel.label, {before->rect.x, before->rect.y}));
    if (failures.empty()) return fitted;
    return fail(fmt::format("{}:rollback_failed:{}", fitted.error().text(), fmt::join(failures, "|")));
}

void PanelWindows::note_side(const PanelWindow& panel, std::string_view side, std::string_view reason) {
    // The panel must have a layout, as it is dereferenced here; callers check that first. The
    // record changes before the page hears of it.
    parts_.store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        record.shell.place_panel(*panel.layout, side, {reason, now_ms});
    });
    tell_side(panel, side, reason);
}

void PanelWindows::tell_side(const PanelWindow& panel, std::string_view side, std::string_view reason) {
    // For the text box this sends companion-input-panel-placement with the schema
    // tarnivel_companion_input_panel_placement_v1: the event is built from the label, the schema
    // from the key.
    static_cast<void>(parts_.desktop.tell(
        panel.label, fmt::format("{}-panel-placement", panel.label),
        Json::object({{"schemaVersion", fmt::format("tarnivel_companion_{}_placement_v1", panel.key)},
                      {"placement", side},
                      {"reason", reason}})));
}

void PanelWindows::tell_menu_layout(std::string_view mode, std::string_view reason) {
    static_cast<void>(parts_.desktop.tell(
        menu_panel.label, "companion-menu-panel-layout",
        Json::object(
            {{"schemaVersion", "tarnivel_companion_menu_panel_layout_v1"}, {"layoutMode", mode}, {"reason", reason}})));
}

void PanelWindows::follow_figure(std::string_view failure) {
    const auto turn = keyboard_.begin_turn();
    // A panel that can't follow is logged, and the others still get their turn.
    for (const PanelWindow* panel : {&input_panel, &reply_panel, &menu_panel, &blocking_panel})
        if (auto followed = follow_figure(*panel); !followed)
            log::warn(target, fmt::format("{} {}", panel->name, failure), {{"error", followed.error().text()}});
}

// While the figure is dragged this is asked for at every step, and done once for all that have come in between.
void PanelWindows::follow_figure_soon() {
    const bool any = std::ranges::any_of(panel_windows, [&](const PanelWindow* panel) {
        return parts_.desktop.visibility(panel->label) == Visibility::visible;
    });
    // The exchange returns the old value, so only the first call starts a task and later ones
    // return until it clears the flag. With no panel visible the flag is not touched.
    if (!any || will_follow_.exchange(true)) return;
    parts_.tasks.start("companion panels", [this](const Scope& scope) {
        const auto settled = scope.sleep(figure_settles);
        // Cleared before the panels move, so that a step arriving meanwhile starts another task
        // and isn't lost. It is also cleared when the sleep was cut short, or no later call could
        // start one.
        will_follow_ = false;
        if (settled) follow_figure("position sync failed");
    });
}

void PanelWindows::resume_typing(std::string_view reason) {
    const auto turn = keyboard_.begin_turn();
    if (parts_.store.read([](const RuntimeRecord& record) { return record.shell.is_ready_for_typing(); }))
        keyboard_.request_input_focus(reason);
}

Result<> PanelWindows::follow_figure(const PanelWindow& panel) {
    // Hidden panels are left where they are, since prepare places them afresh when they open.
    if (parts_.desktop.visibility(panel.label) != Visibility::visible) return {};
    const PanelPlace place = place_of(panel, height_of(panel));
    TRY(put(panel, place.rect, "position", "size"));
    if (place.side.empty() || !panel.layout) return {};
    const std::string reason = fmt::format("{}_anchor_reflow", panel.key);
    note_side(panel, place.side, reason);
    // It keeps the keyboard while it moves; to ask again at every step would only disturb him.
    const bool has_lost_it =
        &panel == &input_panel && !parts_.desktop.is_focused(panel.label) &&
        parts_.store.read([](const RuntimeRecord& record) { return record.shell.input_focus().is_focused(); });
    if (has_lost_it) keyboard_.request_input_focus(reason);
    return {};
}

}
