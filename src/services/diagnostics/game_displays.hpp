#pragma once
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// What may be kept of "gameDisplayObservations". What was reduced once stays as it is.
Json project_game_display_observations(const Json& value);

}
