#pragma once
#include "base/core/json.hpp"

namespace tarnivel::rooms {

// What the draft's analysis says of the player's team, short enough for a phone. Services say the same in many places
// and under many names; an empty object when nothing of it is known.
Json build_strategy_section(const Json& analysis);

}
