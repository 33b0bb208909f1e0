#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/game/game_phase.hpp"

namespace tarnivel::overlays {

std::optional<std::string> overlay_window_url(std::string_view label);

// Whether the front end has anything to show in that window at that time. A window without content would lie unseen
// over the desktop and take its clicks.
bool overlay_has_content(std::string_view label, GamePhase phase);

}
