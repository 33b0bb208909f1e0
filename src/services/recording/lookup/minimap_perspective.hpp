#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// What the player could see on the minimap, sample by sample, and how far that may be trusted:
// "recording_minimap_perspective_v3". Takes the samples of the match, in its order.
Json recorded_minimap_perspective(std::int64_t game_id, std::span<const Json> samples);

}
