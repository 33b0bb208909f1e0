/*
 * Brings an overlay window on screen by its label, or takes it off. A reveal checks the phase
 * again, makes the window if it is missing, puts it in its place and only then shows it, so that
 * it doesn't appear at an old position. Its outcome keeps "not shown", where there is nothing to
 * show or it is too early, apart from "failed", where the platform reported an error. For a few
 * labels the results are also logged as receipts, thinned out by what receipts_ remembers.
 */
#include "services/overlays/orchestrator/reveal.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/log.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/player_inspector.hpp"
#include "services/bridge/tracker_bridge.hpp"
#include "services/overlays/content/desired_overlays.hpp"
#include "services/overlays/content/overlay_pages.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/places/mayhem_surfaces.hpp"
#include "services/overlays/places/pregame_rects.hpp"
#include "services/overlays/windows/window_factory.hpp"

namespace tarnivel::overlays {

namespace {

using Visibility = OverlayDesktop::Visibility;

constexpr log::Target target{"tarnivel_app_lib::overlays::orchestrator"};
constexpr std::string_view with_receipts[] = {"overlay-main", "overlay-build", "overlay-economy"};
constexpr LogicalSize pill{78.2, 35.7};

// The earlier name counts only where the newer one isn't set: with the newer at "0" and the
// earlier at "1", the switch is off.
bool developer_switch(const char* name, const char* earlier_name) {
    return env(name).value_or(env_or(earlier_name, "")) == "1";
}

}

std::optional<LogicalRect> OverlayReveal::place_of(std::string_view label, GamePhase phase) {
    // For a window without content in this phase, the desktop isn't even asked for a place.
    return overlay_has_content(label, phase) ? desktop_.initial_overlay_rect(label, phase) : std::nullopt;
}

RevealOutcome OverlayReveal::reveal_overlay_window(std::string_view label, GamePhase phase, Appearance appearance) {
    const TimePoint started = bridge_.clock().now();
    // Asks the bridge for the phase of this moment instead of trusting the argument, which may be
    // out of date by now. A window that has no business in the new phase is hidden on the spot.
    if (overlay_hidden_for_phase(label, bridge::current_gameflow_phase(bridge_),
                                 bridge::game_process_exit_observed())) {
        hide_overlay_by_label(label);
        return RevealOutcome::not_shown;
    }
    // This way has its own time of start and does its own placing.
    if (desktop_.overlay_visibility_state(label) == Visibility::missing) return create_and_show(label, phase);
    if (!prepare_existing_overlay(label, phase)) return RevealOutcome::not_shown;

    // The appearance changes only the log texts and whether the developer's reload applies;
    // placing and showing are the same.
    const bool again = appearance == Appearance::again;
    const auto outcome =
        show(label, again ? "orchestrator: reveal failed" : "orchestrator: fresh reveal failed", started);
    if (outcome != RevealOutcome::shown) return outcome;
    if (label == "overlay-main")
        log::info(target, again ? "orchestrator: existing overlay shown" : "orchestrator: precreated overlay shown",
                  {{"label", label},
                   {"phase", game_phase_label(phase)},
                   {"visible", desktop_.overlay_visibility_state(label) == Visibility::visible}});
    if (!again && developer_switch("TARNIVEL_OVERLAY_RELOAD_ON_SHOW", "DOVRANE_OVERLAY_RELOAD_ON_SHOW"))
        desktop_.evaluate(label, "window.location.reload()");
    return outcome;
}

RevealOutcome OverlayReveal::create_and_show(std::string_view label, GamePhase phase) {
    const TimePoint started = bridge_.clock().now();
    // Stops before another attempt, as the window would fail again in this run.
    if (desktop_.overlay_host_failed(label)) return RevealOutcome::not_shown;
    const auto page = overlay_window_url(label);
    if (!page) {
        log::warn(target, "orchestrator: unknown overlay label", {{"label", label}});
        return RevealOutcome::not_shown;
    }
    // An unknown place is no failure: no window is made, and a later reveal can try again.
    const auto rect = place_of(label, phase);
    if (!rect) return RevealOutcome::not_shown;
    if (auto created = desktop_.create_overlay_window(label, *page, *rect); !created) {
        log::warn(target, "orchestrator: create failed", {{"label", label}, {"e", created.error().text()}});
        return RevealOutcome::failed;
    }

    const bool in_rift_draft =
        label == "overlay-main" && phase == GamePhase::champ_select && !bridge::is_current_session_mayhem(bridge_);
    // The new window already has its rectangle, but the minimum size for a draft's main panel is
    // set only in prepare_existing_overlay. If that declines, the window exists but stays hidden,
    // and the next reveal takes the way for existing windows.
    if ((in_rift_draft || label == "overlay-build") && !prepare_existing_overlay(label, phase))
        return RevealOutcome::not_shown;
    const auto outcome = show(label, "orchestrator: reveal after create failed", started);
    if (outcome != RevealOutcome::shown) return outcome;
    if (developer_switch("TARNIVEL_OVERLAY_DEVTOOLS", "DOVRANE_OVERLAY_DEVTOOLS"))
        log::warn(target, "orchestrator: overlay devtools requested but unavailable in release build",
                  {{"label", label}});
    log::info(target, "orchestrator: overlay opened", {{"label", label}});
    return outcome;
}

RevealOutcome OverlayReveal::show(std::string_view label, std::string_view failure, TimePoint started) {
    // The main overlay's mouse flag is passed on for whichever label is shown. The lock ends with
    // this statement, before the desktop is called.
    const bool click_through = bridge_.area<OverlayState>().lock()->overlay_main_mouse_ignored;
    const auto shown = desktop_.show_overlay_window(label, click_through);
    // Comes ahead of the receipt and the warning, so a window that is still starting leaves no
    // trace of failure.
    if (!shown && shown.error().cause() == still_starting) return RevealOutcome::not_shown;
    record_reveal_receipt(label, shown ? "reveal_returned" : "reveal_failed", started);
    if (shown) return RevealOutcome::shown;
    log::warn(target, failure, {{"label", label}, {"e", shown.error().text()}});
    return RevealOutcome::failed;
}

// False means that the window shouldn't be shown now. True means that it has been asked to move to
// its place and may be shown.
bool OverlayReveal::prepare_existing_overlay(std::string_view label, GamePhase phase) {
    const auto rect = place_of(label, phase);
    if (!rect) return false;
    if (label == "overlay-mayhem") {
        const Json data = bridge::mayhem_overlay_data(bridge_);
        // Only a window that isn't yet visible is held back by its data; one already on screen is
        // still placed.
        if (desktop_.overlay_visibility_state(label) != Visibility::visible && !mayhem_overlay_should_show(data))
            return false;
        // A stored position wins over the computed rectangle, and the function ends here so that
        // the computed one can't overwrite it.
        if (const auto exact = stored_mayhem_overlay_position(data)) {
            desktop_.move_to(label, *exact);
            return true;
        }
    }
    // Comes before the move, so that a compact panel isn't held at the larger usual minimum.
    if (label == "overlay-main" && phase == GamePhase::champ_select && !bridge::is_current_session_mayhem(bridge_))
        apply_overlay_min_size(label, is_compact_panel_size(rect->width, rect->height));
    desktop_.move_to(label, *rect);
    return true;
}

void OverlayReveal::apply_overlay_min_size(std::string_view label, bool collapsed) {
    // Without a size, the desktop goes back to the label's usual minimum.
    desktop_.set_minimum_size(label, collapsed ? std::optional(pill) : std::nullopt);
}

void OverlayReveal::hide_overlay_by_label(std::string_view label) {
    // Precedes the check for a missing window, so the holder is released even when the window has
    // already gone.
    if (label == "overlay-draft-team") bridge::set_player_inspector_holder(bridge_, label, false);
    if (desktop_.overlay_visibility_state(label) == Visibility::missing) return;
    if (auto hidden = desktop_.hide_if_visible(label); !hidden)
        log::warn(target, "orchestrator: hide failed", {{"label", label}, {"e", hidden.error().text()}});
}

void OverlayReveal::record_reveal_receipt(std::string_view label, std::string_view result, TimePoint started) {
    if (std::ranges::find(with_receipts, label) == std::end(with_receipts)) return;
    // Asked of the window itself, so a reveal that returned well can still be recorded as not
    // visible.
    const bool visible = desktop_.overlay_visibility_state(label) == Visibility::visible;
    const TimePoint now = bridge_.clock().now();
    const auto last = receipts_.find(label);
    // The same result and visibility within a second is dropped, and the stored time isn't renewed
    // by that. With a call every 100 ms, the one at 0 is logged, those from 100 to 900 aren't, and
    // the one at 1000 is. Any change is logged at once.
    if (last != receipts_.end() && last->second.result == result && last->second.native_visible == visible &&
        now - last->second.at < 1s)
        return;
    receipts_.insert_or_assign(std::string(label), RevealReceipt{result, visible, now});
    log::info(target, "overlay reveal receipt",
              {{"label", label},
               {"result", result},
               {"native_visible", visible},
               {"elapsed_ms", std::chrono::duration_cast<std::chrono::milliseconds>(now - started).count()}});
}

}
