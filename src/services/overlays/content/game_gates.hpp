#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/game_window.hpp"

namespace tarnivel::settings {
class Settings;
}

// Whether there is a match for the overlays to be in.
namespace tarnivel::overlays {

// Whether this build shows overlays in the Mayhem mode; decided once.
bool mayhem_overlays_enabled();

bool is_mayhem_game_in_progress(const bridge::BridgeState& state);
bool is_overlay_game_in_progress(const bridge::BridgeState& state);  // there, or on Summoner's Rift

enum class GameWindowState { usable, minimized, unavailable };
GameWindowState game_window_state(const bridge::BridgeState& state);

// The window in which a signed-in user plays and to which the keyboard belongs.
std::optional<std::string> in_game_tracked_window(const settings::Settings& settings, const bridge::BridgeState& state);

}
