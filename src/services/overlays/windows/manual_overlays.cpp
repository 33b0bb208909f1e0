/*
 * Shows and hides an overlay by hand, for the one label that this is allowed for. Both calls check
 * the label first, so a refused one never reaches the window factory. Showing then picks a place,
 * creates the window and makes it visible, and reports what it asked for.
 */
#include "services/overlays/windows/manual_overlays.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/overlay_pages.hpp"
#include "services/overlays/places/panel_rects.hpp"
#include "services/overlays/places/window_memories.hpp"
#include "services/overlays/windows/window_factory.hpp"

namespace tarnivel::overlays {

namespace {

// The label is compared before its page is looked up, so any other label gets the "forbidden"
// error, even one that has no page.
Result<std::string> page_shown_by_hand(std::string_view label) {
    if (label != minimap_overlay) return fail(fmt::format("manual_overlay_forbidden: {}", label));
    const auto page = overlay_window_url(label);
    if (!page) return fail(fmt::format("unknown_overlay: {}", label));
    return *page;
}

LogicalRect place_of(const bridge::ServiceContext& context, std::string_view label) {
    const Monitors monitors = current_monitors();
    const auto* memories = context.application.managed().find<WindowMemoryStore>();
    const auto remembered = memories ? memories->load_window_memories(label) : std::nullopt;
    // A remembered place has to meet a monitor and also be acceptable for this label; otherwise
    // the first place is computed afresh. Without a store that happens at once.
    const bool again = remembered && monitor_rect_overlapping(monitors, *remembered) &&
                       remembered_rect_acceptable(monitors, label, *remembered);
    return again ? *remembered : first_overlay_panel_rect(context.bridge, monitors, label);
}

}

Result<Json> show_manual_overlay(const bridge::ServiceContext& context, std::string_view label) {
    std::string page = TRY(page_shown_by_hand(label));
    auto& factory = context.application.managed().get<WindowFactory>();
    const LogicalRect place = place_of(context, label);
    const GamePhase phase = bridge::current_raw_gameflow_phase(context.bridge);
    const WebWindow window = TRY(factory.create_overlay_window(label, std::move(page), place));
    // The mouse passes through only while a match is being played; in other phases the window
    // takes clicks. The same reading of the phase goes into the answer, so the two agree.
    const bool click_through = is_playing(phase);
    TRY(factory.show_overlay_window(window, click_through));
    return Json::object({{"label", label},
                         {"bounds", rect_json(place)},
                         {"mouseIgnored", click_through},
                         {"gameflowPhase", game_phase_label(phase)}});
}

Result<> hide_manual_overlay(const bridge::ServiceContext& context, std::string_view label) {
    // Called only for its check; the page itself isn't needed for hiding.
    TRY(page_shown_by_hand(label));
    return context.application.managed().get<WindowFactory>().hide_registered_overlay_window(label);
}

}
