#pragma once
#include <optional>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "platform/tracker/window_info.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::bridge {

// The window that the tracker follows: an area of the bridge's state
struct TrackedWindow {
    std::optional<WindowInfo> latest;
};
std::optional<WindowInfo> tracked_window(const BridgeState& state);

// The window that was last followed is the game's own, and not minimised; then, that it is being played.
std::optional<WindowInfo> visible_game_window(const BridgeState& state);
bool is_league_game_process(const BridgeState& state);

// The game's window, or the League client's, while that is the one that is followed.
std::optional<WindowInfo> followed_game(const BridgeState& state);
std::optional<WindowInfo> followed_league_client(const BridgeState& state);

// The game's process while the player is in its window; 0 at all other times. Asks the desktop, so that it is right
// also before the tracker has looked again.
std::uint32_t game_process_in_front(const BridgeState& state);

// What is shown while the scoreboard is held open: only in a match, and never in the mode that has panels of its own.
bool in_game_gate(bool scoreboard_held, bool game_window, GamePhase phase, bool mayhem);

}
