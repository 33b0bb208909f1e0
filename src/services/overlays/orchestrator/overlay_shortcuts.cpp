/*
 * Carries out the player's shortcuts by changing flags in the shared OverlayState and by sending
 * events to the overlay pages. Hiding by hand only records the label and tells the main page; the
 * window itself isn't touched here. Each function first checks the mode and phase of the game,
 * because the same key means different things in a draft, in a match on Summoner's Rift and in a
 * Mayhem match. Locks on the shared areas are held briefly and mostly as temporaries, since the
 * functions call one another and take the same locks again.
 */
#include "services/overlays/orchestrator/overlay_shortcuts.hpp"
#include <algorithm>
#include "base/core/log.hpp"
#include "platform/capture/capture.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/diagnostics/mayhem_delivery.hpp"
#include "services/live_client/live_match_identity.hpp"
#include "services/overlays/content/build_overlay.hpp"
#include "services/overlays/content/game_gates.hpp"
#include "services/overlays/content/labels.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/overlays/orchestrator/runtime_snapshot.hpp"
#include "services/overlays/pointer/passive_pointer.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::overlays {

namespace {

constexpr log::Target target{"tarnivel_app_lib::input_hook"};
constexpr std::string_view mayhem_build = "mayhem-build", triggered = "shortcut-triggered";

// Counts the loading screen as well. Confirming a Mayhem choice uses the narrower is_playing
// instead.
bool is_game_running(const bridge::BridgeState& state) {
    return is_loading_or_playing(bridge::current_gameflow_phase(state));
}

}

// The inner block ends the lock before anything is logged or sent. The event goes to the main
// overlay's page whichever label was hidden or shown.
void hide_by_hand(const bridge::ServiceContext& context, std::string_view label, bool hidden) {
    {
        const auto overlays = context.bridge.area<OverlayState>().lock();
        if (hidden)
            overlays->manually_hidden_overlays.emplace(label);
        else
            overlays->manually_hidden_overlays.erase(std::string(label));
        // Cleared in both directions, so a main overlay that was folded and then hidden comes back
        // unfolded.
        overlays->overlay_collapsed = false;
    }
    const std::string_view reason = hidden ? "manual_hide" : "manual_show";
    log::info(target, "input_hook: overlay visibility changed by hand", {{"overlay", label}, {"reason", reason}});
    bridge::emit_to_overlay_main(context.application, "overlay-collapse-state",
                                 Json::object({{"collapsed", false}, {"reason", reason}}));
}

void toggle_overlays(const bridge::ServiceContext& context) {
    // The lambda owns a copy of the set, and the lock is a temporary that ends with this
    // statement. hide_by_hand takes the same lock further down, so it must not still be held then.
    const auto is_hidden = [hidden = context.bridge.area<OverlayState>().lock()->manually_hidden_overlays](
                               std::string_view label) { return hidden.contains(label); };
    // In a Mayhem match the key flips the build window alone and leaves the main overlay as it is.
    if (is_mayhem_game_in_progress(context.bridge))
        return hide_by_hand(context, mayhem_build, !is_hidden(mayhem_build));
    // Comes before the look at what is visible: a main overlay hidden by hand would fail that
    // test, and the key could never bring it back.
    if (is_hidden(main_overlay)) return hide_by_hand(context, main_overlay, false);

    const Json shown = build_overlay_runtime_snapshot(context, "shortcut");
    const auto has_main = [&](std::string_view list) {
        return std::ranges::find(shown[list].items(), Json(main_overlay)) != shown[list].items().end();
    };
    // Without this, a press while the main overlay isn't on screen would mark it as hidden, and it
    // would stay away when it is next wanted.
    if (!has_main("visibleOverlays")) return;
    // In a match the first press asks the page to fold. Once overlay_collapsed is set, the next
    // press hides the window, and the one after that shows it unfolded.
    const bool may_fold = shown["presentation"].as_text() == "live_minimal" && has_main("desiredOverlays") &&
                          is_game_running(context.bridge) &&
                          !context.bridge.area<OverlayState>().lock()->overlay_collapsed;
    if (may_fold) return bridge::emit_to_overlay_main(context.application, triggered, "toggle_collapse");
    hide_by_hand(context, main_overlay, true);
}

void toggle_mouse_mode(const bridge::ServiceContext& context) {
    // From the loading screen on the key does nothing, so the flag keeps the value it had before.
    if (is_game_running(context.bridge)) return;
    const auto overlays = context.bridge.area<OverlayState>().lock();
    // Only the wish is stored here. The show step in reveal.cpp reads it as click_through when a
    // window is shown.
    overlays->overlay_main_mouse_ignored = !overlays->overlay_main_mouse_ignored;
    log::info(target, "input_hook: mouseMode updated mouse policy intent",
              {{"ignored", overlays->overlay_main_mouse_ignored}});
}

void record_refresh(bridge::BridgeState& state, const Json& shown, std::uint64_t generation) {
    // A card counts unless its loading flag reads as true. An empty list gives false.
    const bool had_cards = std::ranges::any_of(shown["currentAugments"].items(),
                                               [](const Json& card) { return card["loading"].as_bool() != true; });
    // Both values are read before the delivery area is locked, so the two areas are never locked
    // at once here.
    const std::uint64_t now = state.clock().unix_ms_u64(),
                        match = state.area<live_client::GameInstanceMarker>().lock()->instance;
    state.area<diagnostics::MayhemDelivery>().lock()->record_mayhem_manual_refresh(
        now, match, generation, shown["runtime"]["panelVisible"].as_bool() == true, had_cards);
}

void refresh_overlays(const bridge::ServiceContext& context) {
    if (!bridge::is_current_session_mayhem(context.bridge) || !is_game_running(context.bridge)) {
        bridge::emit_to_all(context.application, triggered, "refresh");
        return;
    }
    // Taken before the refresh is requested, so that the record tells what the player had before
    // him when he pressed the key.
    const Json shown = bridge::mayhem_overlay_data(context.bridge);
    const std::uint64_t generation = bridge::request_mayhem_refresh(context.bridge);
    record_refresh(context.bridge, shown, generation);
    reset_region_capture_state();
    // Reads the data anew, because the copy in shown dates from before the request.
    bridge::emit_to_all(context.application, "mayhem-overlay-data", bridge::mayhem_overlay_data(context.bridge));
    log::info(target, "input_hook: restarted Mayhem augment recognition", {{"refresh_generation", generation}});
    bridge::emit_to_all(context.application, triggered, "refresh_mayhem");
}

void confirm_mayhem_choice(const bridge::ServiceContext& context, int slot) {
    const bridge::BridgeState& state = context.bridge;
    // One copy, so that the active flag and the instance number belong to the same moment.
    const auto match = state.area<live_client::GameInstanceMarker>().copy();
    // Any condition that fails drops the key press silently. An unknown game id counts as 0 and so
    // fails, and the loading screen isn't enough: the match must be playing and the game in front.
    if (!match.active || !settings::is_runtime_authenticated(context.settings) ||
        !bridge::is_current_session_mayhem(state) || bridge::current_game_id(state).value_or(0) <= 0 ||
        !is_playing(bridge::current_gameflow_phase(state)) || bridge::game_process_in_front(state) == 0)
        return;
    const std::uint64_t source = state.inner.lock()->platform_revision;
    bridge::emit_to_window(context.application, "overlay-mayhem", "mayhem-selection-confirmation",
                           Json::object({{"slotIndex", slot},
                                         {"mayhemIdentityGeneration", settings::account_binding_generation()},
                                         {"mayhemRuntimeGeneration", match.instance},
                                         {"mayhemSourceGeneration", source}}));
}

// The build overlay and the pointer may be absent, hence the null checks. They are called each
// time, also when the key's state is the same as before.
void hold_scoreboard(const bridge::ServiceContext& context, bool held) {
    const ManagedObjects& managed = context.application.managed();
    if (auto* const build = managed.find<BuildOverlay>()) build->hold_scoreboard(held);
    watch_scoreboard(context, held);
    if (auto* const pointer = managed.find<PassivePointer>()) pointer->look_again();
    // Only a change wakes the waiting side: a second call with held true finds true already stored
    // and raises nothing. The lock ends with the condition, before the notification is raised.
    if (std::exchange(context.bridge.area<OverlayState>().lock()->scoreboard_key_held, held) != held)
        context.bridge.scoreboard_key_notify.raise();
}

}
