#include "services/diagnostics/game_displays.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::diagnostics {

Json project_game_display_observations(const Json&) { return missing<"diagnostics: displays of the game", Json>(); }

}
