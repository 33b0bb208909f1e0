#pragma once
#include <optional>
#include "platform/system/bounds.hpp"
#include "services/lcu/game_hud_settings.hpp"

// Where the game draws parts of its interface, by what it draws in: its window without a frame, in pixels of the
// screen. Nothing for a window that can't be the game's.
namespace tarnivel::lcu {

bool is_game_size(const Bounds& client);

std::optional<Bounds> chat_capture_region(const Bounds& client, const GameHudSettings& hud);  // within the window
std::optional<Bounds> scoreboard_flash_geometry(const Bounds& client);  // the enemies on the scoreboard, on the screen

}
