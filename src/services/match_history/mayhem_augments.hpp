#pragma once
#include "base/core/json.hpp"

namespace tarnivel::match_history {

// The augment that a participant took first, second and so on, from his statistics or from his own record; null when
// neither has that place.
Json player_augment_slot_value(int slot, const Json& statistics, const Json& participant);

}
