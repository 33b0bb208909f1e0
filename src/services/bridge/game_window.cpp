/*
 * Tells whose window the player has, from the tracker's last record, with game_process_in_front
 * alone also asking the desktop.
 */
#include "services/bridge/game_window.hpp"
#include "base/core/text.hpp"

namespace tarnivel::bridge {

namespace {

// Only the window's name is lowered, so the process has to be given in lower case. Part of the
// name is enough: "LeagueClientUx.exe" matches "leagueclient".
std::optional<WindowInfo> followed(const BridgeState& state, std::string_view process) {
    auto window = tracked_window(state);
    if (window && !to_lower(window->process_name).contains(process)) window.reset();
    return window;
}

}

std::optional<WindowInfo> tracked_window(const BridgeState& state) {
    return state.area<TrackedWindow>().lock()->latest;
}

std::optional<WindowInfo> visible_game_window(const BridgeState& state) {
    auto window = tracked_window(state);
    if (!window || window->is_minimized || window->bounds.width < 1 || window->bounds.height < 1) return {};
    // Whole names are compared here, since a mere part could also fit another program.
    if (!one_of(to_lower(window->process_name), {"league of legends.exe", "league of legends"})) return {};
    return window;
}

bool is_league_game_process(const BridgeState& state) {
    const auto window = visible_game_window(state);
    return window && window->is_foreground;
}

std::optional<WindowInfo> followed_game(const BridgeState& state) { return followed(state, "league of legends"); }
std::optional<WindowInfo> followed_league_client(const BridgeState& state) { return followed(state, "leagueclient"); }

std::uint32_t game_process_in_front(const BridgeState& state) {
    const auto game = tracked_window(state);
    if (!game || game->kind != "game" || game->is_minimized || game->process_id == 0) return 0;
    // The record may lag behind the desktop, so its process is checked against the window in front
    // now. If there is none, the result is 0.
    const auto front = active_window().and_then(find_window);
    return front && front->pid == game->process_id ? game->process_id : 0;
}

bool in_game_gate(bool scoreboard_held, bool game_window, GamePhase phase, bool mayhem) {
    return scoreboard_held && game_window && !mayhem && is_playing(phase);
}

}
