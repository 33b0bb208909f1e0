#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Where everybody was in a match, as its recordings know it: "review_minimap_track_v1". Null when they never knew.
// Takes the recordings' entries of the index in the order of the match, and reads their files.
Json build_review_minimap_track(std::uint64_t game_id, std::span<const Json> recordings);

}
