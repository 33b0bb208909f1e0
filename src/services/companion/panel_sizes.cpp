/*
 * Changes the size of a panel when its page or content asks for it. The three public paths run
 * alike: check the wish, take the keyboard's turn, work out a place, fit the window, and only then
 * store the layout and answer with a snapshot. The turn is held until the answer is ready. What
 * can change despite the turn is checked again after the window was fitted, and go_back() undoes
 * the fitting if the wish is outdated by then.
 */
#include "services/companion/panel_sizes.hpp"
#include <cmath>
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

using Visibility = CompanionDesktop::Visibility;

// Blank text gives the default, and a longer reason is cut to 96 characters. The result is a
// string of its own, so it does not hang on the caller's text.
std::string reason_or(std::string_view given, std::string_view otherwise) {
    const std::string_view said = trim(given);
    return std::string(said.empty() ? otherwise : first_characters(said, 96));
}

Result<std::string_view> mode_of(const PanelWindow& panel, std::string_view text) {
    // The panel must have a layout, as it is dereferenced unchecked. The mode returned is a view
    // into the fixed table of PanelLayout and outlives the wish.
    if (const auto mode = PanelLayout::parse_mode(*panel.layout, text)) return *mode;
    return fail(fmt::format("companion_{}_layout_mode_invalid", panel.key));
}

}

// The layout as it is now, for the page
Json PanelSizes::store_size(const PanelWindow& panel, const PanelLayout::Size& size, const PanelPlace& place,
                            std::string_view reason) {
    // Side and size go into one change, so they are recorded together under the same reason and
    // time.
    parts_.store.change([&](RuntimeRecord& record, std::uint64_t now_ms) {
        if (!place.side.empty()) record.shell.place_panel(*panel.layout, place.side, {reason, now_ms});
        record.shell.resize_panel(*panel.layout, size, {reason, now_ms});
    });
    Json snapshot = parts_.store.to_json();
    const std::string_view member = panel.layout == Panel::input   ? "inputPanelLayout"
                                    : panel.layout == Panel::reply ? "replyPanelLayout"
                                                                   : "menuPanelLayout";
    Json answer = Json::object({{"schemaVersion", fmt::format("tarnivel_companion_{}_layout_v1", panel.key)},
                                {"success", true},
                                {"appliedHeight", size.applied_height},
                                {"layout", snapshot["windowShell"][member]}});
    // Only the menu comes without a side. Its page gets the mode, the others learn whether they
    // received the height they asked for.
    if (place.side.empty()) {
        answer.set("layoutMode", size.mode);
    } else {
        answer.set("requestedHeight", size.requested_height);
        // Half a unit of difference is taken as rounding. A wish of 300 for the input panel gives
        // at most 212 and counts as clamped; 100.3 against 100 does not.
        answer.set("clamped", std::abs(size.requested_height - size.applied_height) > 0.5);
    }
    // Moved last, because the layout above is read out of the same snapshot.
    answer.set("runtimeSnapshot", std::move(snapshot));
    return answer;
}

Result<Json> PanelSizes::resize_input(const Wish& wish) {
    const std::string_view mode = TRY(mode_of(input_panel, wish.mode));
    // Replaced here already, since the answer reports this height as requested and compares it
    // with the applied one, which needs a real number.
    const double height = std::isfinite(wish.height) ? wish.height : input_panel.least.height;
    const std::string reason = reason_or(wish.reason, "input_panel_layout_sync");
    PanelWindows& windows = parts_.windows;
    const auto turn = windows.keyboard().begin_turn();
    if (parts_.desktop.visibility(input_panel.label) == Visibility::missing)
        return fail("companion_input_panel_missing");
    // Read before the window is touched, so that the resizing itself cannot alter the answer.
    const auto [is_read, was_focused] = parts_.store.read([](const RuntimeRecord& record) {
        return std::pair(record.shell.is_only_read(), record.shell.input_focus().is_focused());
    });
    // For a moment it still seems to have what the game has just got back.
    const bool has_keyboard = !is_read && (was_focused || parts_.desktop.is_focused(input_panel.label));

    // The panel's own limits are applied first. The height that counts as applied is the one in
    // the place, which is stored below.
    const PanelPlace place = windows.place_of(input_panel, PanelLayout::fit_height(Panel::input, height));
    if (auto fitted = windows.fit(input_panel, place.rect, input_panel.name); !fitted)
        return fail("companion_input_panel_resize_failed:" + fitted.error().text());
    Json answer = store_size(input_panel, {mode, height, place.rect.height}, place, reason);
    windows.tell_side(input_panel, place.side, reason);
    // Only if the panel had the keyboard before, so that a mere change of content does not take it
    // from the game. The request starts a new effort and ends an older one.
    if (has_keyboard) windows.keyboard().request_input_focus("input_panel_content_layout");
    return answer;
}

// The reply panel can show a pending reply or a caption, and either may ask for a size.
bool PanelSizes::is_shown(std::string_view item_id) const {
    return parts_.store.pending_reply().is(item_id) || parts_.is_caption(item_id);
}

Result<Json> PanelSizes::resize_reply(std::string_view given_id, const Wish& wish) {
    const std::string_view item_id = trim(given_id);
    if (item_id.empty()) return fail("companion_reply_panel_item_id_required");
    PanelWindows& windows = parts_.windows;
    const auto turn = windows.keyboard().begin_turn();
    // Asked under the turn. A page can still send the size of an item that has been replaced
    // meanwhile.
    if (!is_shown(item_id)) return fail("companion_reply_panel_resize_stale_item");
    if (!parts_.store.read([](const RuntimeRecord& record) { return record.shell.shows(reply_panel.key); }))
        return fail("companion_reply_panel_not_visible");
    const std::string_view mode = TRY(mode_of(reply_panel, wish.mode));
    const double height = std::isfinite(wish.height) ? wish.height : reply_panel.least.height;
    const std::string reason = reason_or(wish.reason, "reply_panel_content_layout");
    if (parts_.desktop.visibility(reply_panel.label) == Visibility::missing)
        return fail("companion_reply_panel_missing");

    const PanelPlace place = windows.place_of(reply_panel, PanelLayout::fit_height(Panel::reply, height));
    if (auto fitted = windows.fit(reply_panel, place.rect, reply_panel.name); !fitted)
        return fail("companion_reply_panel_resize_failed:" + fitted.error().text());
    // The item can change while the window is being fitted. Nothing has been stored yet at this
    // point, so it is enough to put the window back.
    if (!is_shown(item_id))
        return go_back(reply_panel, windows.height_of(reply_panel),
                       "companion_reply_panel_resize_stale_item_after_apply");
    Json answer = store_size(reply_panel, {mode, height, place.rect.height}, place, reason);
    answer.set("itemId", item_id);
    windows.tell_side(reply_panel, place.side, reason);
    return answer;
}

Result<Json> PanelSizes::set_menu_layout(std::string_view wanted, std::string_view given_reason) {
    // The same as the greatest height in the menu's layout rules. If this grew alone, the stored
    // height would be clamped below that of the window.
    constexpr double expanded_height = 492;
    const std::string_view mode = TRY(mode_of(menu_panel, wanted));
    const std::string reason = reason_or(given_reason, "menu_panel_layout_sync");
    PanelWindows& windows = parts_.windows;
    const auto turn = windows.keyboard().begin_turn();
    // The record and the real window are asked separately, as they can disagree. Both are lambdas
    // because they are needed again after the window was changed.
    const auto is_recorded = [&] {
        return parts_.store.read([](const RuntimeRecord& record) { return record.shell.shows(menu_panel.key); });
    };
    const auto is_seen = [&] { return parts_.desktop.visibility(menu_panel.label) == Visibility::visible; };
    if (!is_recorded()) return fail("companion_menu_panel_not_visible");
    if (parts_.desktop.visibility(menu_panel.label) == Visibility::missing) return fail("companion_menu_panel_missing");
    if (!is_seen()) return fail("companion_menu_panel_not_visible");

    const PanelPlace place =
        windows.place_of(menu_panel, mode == "expanded" ? expanded_height : menu_panel.least.height);
    if (auto fitted = windows.fit(menu_panel, place.rect, menu_panel.name); !fitted)
        return fail("companion_menu_panel_layout_failed:" + fitted.error().text());
    // Also raises the menu's turn counter, so a hide that is still waiting from an earlier loss of
    // the keyboard is dropped.
    if (auto given = windows.keyboard().give(menu_panel.label); !given)
        return fail("companion_menu_panel_layout_focus_failed:" + given.error().text());
    // The menu may have been closed in the meantime; then its new layout must not be stored as if
    // it were shown.
    if (!is_recorded() || !is_seen())
        return go_back(menu_panel, windows.height_of(menu_panel), "companion_menu_panel_not_visible_after_apply");
    // Requested and applied height are the same here, for the menu is asked for a mode and not for
    // a height.
    Json answer = store_size(menu_panel, {mode, place.rect.height, place.rect.height}, place, reason);
    windows.tell_menu_layout(mode, reason);
    return answer;
}

// Returns a failure even when the window was put back, because the wish itself was not met.
// Callers pass the result on directly.
Result<Json> PanelSizes::go_back(const PanelWindow& panel, double height, std::string_view failure) {
    const PanelPlace place = parts_.windows.place_of(panel, height);
    // Compares addresses, so the caller has to pass reply_panel itself; a copy would be treated as
    // the menu.
    const bool is_reply = &panel == &reply_panel;
    const auto fitted = parts_.windows.fit(
        panel, place.rect, fmt::format("{} stale {} rollback", panel.name, is_reply ? "resize" : "layout"));
    // Keeps the first failure in front and adds why the way back failed, so that neither is lost.
    if (!fitted) return fail(fmt::format("{}:rollback_failed:{}", failure, fitted.error().text()));
    // The figure may have moved, so the side is worked out anew and noted for the reply panel. The
    // menu has none.
    if (is_reply) parts_.windows.note_side(panel, place.side, "reply_panel_stale_resize_rollback");
    return fail(std::string(failure));
}

}
