#pragma once
#include <cstdint>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Which team's minions push, so that its laners may leave first. Nobody shows that: it is concluded from where laners
// and minions stand, and written into the readings' `laneWaves` as `priority`. Where something hides what that rests
// on, `maskedPriority` says what it seems to have stayed. Once for each pass, when a rule asks.
void estimate_lane_wave_priority(Json& readings, const Json& visual_evidence, std::uint64_t now_ms);

}
