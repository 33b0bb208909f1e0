/*
 * Keeps the match value panel of the main overlay up to date. On a tick, run_match_value_display
 * judges the match and sends a new panel, or resets everything if the display doesn't apply. What
 * the overlay reports back goes through handle_match_value_display_receipt. All of them share the
 * state in MatchValueRuntime behind its lock, and messages and records go out after it is
 * released.
 */
#include "coach/runtime/match_value_display_runtime.hpp"
#include "coach/guidance/decision_records.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/objective_calls.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/overlays/content/overlay_state.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view channel = "match-value-display", main_overlay = "overlay-main";

Json clear_message() { return Json::object({{"clear", true}}); }

bool match_value_display_enabled(const CoachServices& services, const MatchValueRuntime& value) {
    return value.is_offered &&
           settings::read_object_setting(services.settings, "betaCoachFeatures")["matchStateDisplay"].as_bool() !=
               false &&
           settings::is_runtime_authenticated(services.settings) &&
           !bridge::is_current_session_mayhem(services.bridge) &&
           is_playing(bridge::current_gameflow_phase(services.bridge));
}

// Gives nothing unless both position and size can be read, so half a rectangle is never used.
std::optional<Bounds> place_of(const std::optional<WebWindow>& window) {
    if (!window) return {};
    const auto position = window->outer_position();
    const auto size = window->outer_size();
    if (!position || !size) return {};
    return Bounds{position->x, position->y, size->width, size->height};
}

Json panel_anchor(const Application& application) {
    const auto main = application.window(main_overlay);
    const auto place = place_of(main), economy = place_of(application.window("overlay-economy"));
    // Without a main window this is an error, which fails the test below just like a scale that
    // can't be read. The anchor is then null.
    const auto scale = main ? main->scale() : fail("no window");
    return place && economy && scale ? match_value_anchor(*place, *scale, *economy) : Json();
}

bool overlay_is_visible(const Application& application) {
    const auto window = application.window(main_overlay);
    // If visibility can't be determined, the overlay counts as hidden.
    return window && window->is_visible().value_or(false);
}

}

bool game_window_in_foreground(const bridge::BridgeState& bridge) {
    const auto window = bridge::tracked_window(bridge);
    return window && window->is_foreground && !window->is_minimized;
}

bool scoreboard_tab_gate(const bridge::BridgeState& bridge) {
    const bool is_mayhem = bridge::is_current_session_mayhem(bridge);
    // The overlay state is locked only to read this flag and is free again before the gate is
    // asked.
    const bool is_held = bridge.area<overlays::OverlayState>().lock()->scoreboard_key_held;
    return bridge::in_game_gate(is_held, bridge::is_league_game_process(bridge),
                                bridge::current_raw_gameflow_phase(bridge), is_mayhem);
}

void run_match_value_display(const CoachServices& services, MatchValueRuntime& value, GuardedLiveState& live,
                             const TickView& tick) {
    const auto game_id = bridge::current_game_id(services.bridge);
    if (!match_value_display_enabled(services, value) || !game_id || !tick.match.is_classic())
        return reset_match_value_display(services, value);

    const bool is_seen = game_window_in_foreground(services.bridge);
    PanelSurroundings surroundings{.game_id = *game_id, .anchor = panel_anchor(services.application)};
    // A choice is offered only while the game is in front and the scoreboard gate is open. It is
    // worked out before value.state is locked, so that lock isn't held meanwhile.
    if (is_seen && scoreboard_tab_gate(services.bridge)) surroundings.choice = next_trip_value(services, live, tick);
    Json panel;
    {
        const auto state = value.state.lock();
        // Comes before the panel update, which builds on the same state and should already find
        // this tick judged.
        judge_match_value(*state, tick, *game_id);
        panel = update_match_value_panel(*state, tick, std::move(surroundings));
    }
    // The state above is updated even while the game is in the background; only the message
    // differs, so the panel can return on a later tick.
    if (is_seen)
        bridge::emit_to_overlay_main(services.application, channel, std::move(panel));
    else  // the one event that comes in both forms; an overlay that isn't there shows nothing
        static_cast<void>(services.application.emit_to(main_overlay, fmt::format("tarn:{}", channel), clear_message()));
}

void reset_match_value_display(const CoachServices& services, MatchValueRuntime& value) {
    const MatchValueRuntimeState before = std::exchange(*value.state.lock(), MatchValueRuntimeState());
    // Sent only if a game was being shown. A second reset finds the fresh state without a game id
    // and stays silent, so calling this on each tick is cheap.
    if (before.game_id) bridge::emit_to_overlay_main(services.application, channel, clear_message());
}

Json handle_match_value_display_receipt(const CoachServices& services, MatchValueRuntime& value, const Json& report) {
    PanelReceipt receipt;
    if (report["action"].as_text() == "tab_released") {
        // A release is accepted before the other checks, even with the overlay hidden or the
        // display off, so the latch can't stay set for lack of them.
        value.state.lock()->tab_latch = false;
        receipt.accepted = true;
    } else if (overlay_is_visible(services.application) && game_window_in_foreground(services.bridge) &&
               match_value_display_enabled(services, value)) {
        const bool scoreboard_is_open = scoreboard_tab_gate(services.bridge);
        const auto state = value.state.lock();
        // The state, the client and the report must name the same game: a report for game 41 while
        // the state holds 42 is answered with accepted false.
        if (state->game_id && state->game_id == bridge::current_game_id(services.bridge) &&
            report["gameId"].as_i64() == state->game_id)
            receipt =
                take_match_value_receipt(*state, report, scoreboard_is_open, services.bridge.clock().unix_ms_u64());
    }
    // The state lock ended with the branch above, so the record is written without it.
    if (!receipt.record.is_null()) record_runtime_decision_event(services, std::move(receipt.record));
    return Json::object({{"accepted", receipt.accepted}});
}

}
