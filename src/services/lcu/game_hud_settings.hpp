#pragma once
#include <optional>
#include <string_view>
#include "services/bridge/bridge_state.hpp"

// How large the player has made the game's own interface, from the files in which the game keeps that. What overlays
// draw beside it follows these settings. Both readers answer from memory for five seconds, so they may be asked often.
namespace tarnivel::lcu {

// Where the values come from: "game_cfg", "persisted_settings", "fallback_settings_missing_or_invalid" or
// "fallback_install_directory_unknown". The scales go from 0 to 1.

// The scale of the whole interface alone, by the first line that names it.
struct HudScaleReading {
    std::string_view source;
    double globalScale = 1;
    bool operator==(const HudScaleReading&) const = default;
};
HudScaleReading read_build_hud_scale(bridge::BridgeState& state);
std::optional<double> trusted_hud_scale(bridge::BridgeState& state);  // nothing where it is only assumed

// What the scoreboard and the chat go by. The game may write a value twice; here the last line counts.
struct GameHudSettings {
    std::string_view source;
    double globalScale = 1, chatScale = 1;
    bool mirrorScoreboardLayout = false;
    bool operator==(const GameHudSettings&) const = default;
};
GameHudSettings read_game_hud_settings(bridge::BridgeState& state);

}
