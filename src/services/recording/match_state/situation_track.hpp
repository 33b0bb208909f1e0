#pragma once
#include <cstddef>
#include <cstdint>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Adds where the participants were seen on the minimap to the samples of a review, if it stays within its size: of a
// "review_minimap_track_v1" what can be tied to one participant.
void attach_situation_track(Json& payload, std::int64_t game_id, const Json& track, std::size_t room);

}
