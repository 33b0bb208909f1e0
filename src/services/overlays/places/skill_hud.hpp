#pragma once
#include "base/core/json.hpp"
#include "platform/system/bounds.hpp"

namespace tarnivel::overlays {

// "own_skill_hud_v1": how the main overlay's page finds the player's own skills, which the game draws at the bottom of
// its window. Estimated from sizes alone, nothing is looked for on the screen. The windows are in pixels of the screen,
// the scales are the overlay's own and that of the game's interface. Null where they can't be right.
Json own_skill_hud_geometry(const Bounds& game, const Bounds& overlay, double dpi, double hud_scale);

}
