/*
 * Answers from the bridge's state whether a match is on that overlays may join, and what condition
 * its window is in. The Mayhem answers also depend on mayhem_overlays_enabled, which is worked out
 * at the first call and then kept while the program runs.
 */
#include "services/overlays/content/game_gates.hpp"
#include "base/game/live_snapshot.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/game_window.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/release_channel.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::overlays {

namespace {

constexpr int smallest_width = 320, smallest_height = 200;  // of a game that can be played

bool decide_mayhem_overlays() {
    if (settings::ReleaseBuild::current().channel == "beta") return true;
    // Outside the beta channel a flag file in the data folder decides. With the error code, a
    // failed look at the file counts as no instead of throwing.
    const auto folder = app_data_dir();
    std::error_code unreadable;
    return folder && std::filesystem::exists(*folder / "mayhem-workspace-legacy.flag", unreadable);
}

}

bool mayhem_overlays_enabled() {
    // A flag file added or removed after the first call has no effect until the next start.
    static const bool enabled = decide_mayhem_overlays();
    return enabled;
}

bool is_mayhem_game_in_progress(const bridge::BridgeState& state) {
    return mayhem_overlays_enabled() && bridge::is_current_session_mayhem(state) &&
           is_playing(bridge::current_gameflow_phase(state));
}

bool is_overlay_game_in_progress(const bridge::BridgeState& state) {
    // A Mayhem session is settled here without a look at the map.
    if (bridge::is_current_session_mayhem(state)) return is_mayhem_game_in_progress(state);
    return bridge::current_map_id(state) == summoners_rift && is_playing(bridge::current_gameflow_phase(state));
}

GameWindowState game_window_state(const bridge::BridgeState& state) {
    const auto window = bridge::followed_game(state);
    if (!window) return GameWindowState::unavailable;
    if (window->is_minimized) return GameWindowState::minimized;
    // Both limits are inclusive: 320 by 200 is usable, 319 by 1080 is unavailable.
    const bool is_playable = window->bounds.width >= smallest_width && window->bounds.height >= smallest_height;
    return is_playable ? GameWindowState::usable : GameWindowState::unavailable;
}

std::optional<std::string> in_game_tracked_window(const settings::Settings& settings,
                                                  const bridge::BridgeState& state) {
    if (!settings::is_runtime_authenticated(settings) || !is_playing(bridge::current_gameflow_phase(state))) return {};
    const auto window = bridge::tracked_window(state);
    if (!window || window->kind != "game" || !window->is_foreground || window->is_minimized) return {};
    return window->handle;
}

}
