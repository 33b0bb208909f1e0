#pragma once
#include <string_view>
#include "base/game/game_phase.hpp"

// The names of what the main overlay shows.
namespace tarnivel::overlays {

std::string_view scene_presentation_name(std::string_view scene);  // empty when nothing is shown

// Under which a window's place is remembered. The main overlay has one for each mode and scene.
std::string_view overlay_memory_key(std::string_view label, GamePhase phase, bool is_mayhem);

}
