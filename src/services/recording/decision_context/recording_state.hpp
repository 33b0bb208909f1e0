#pragma once
#include <cstdint>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// What a recorded sample knows of a moment: the player, the others, the waves, and how fresh all that is
Json build_recording_state(const Json* sample, std::int64_t time_ms);

}
