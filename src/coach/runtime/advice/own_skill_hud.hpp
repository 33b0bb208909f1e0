#pragma once
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// Where the main overlay finds the player's own skills in the game's picture, "own_skill_hud_v1". Null unless he is in
// the game, the overlay is shown, and the size of the game's interface is known for sure.
Json own_skill_hud_placement(const CoachServices& services);

}
