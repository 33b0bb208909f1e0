#pragma once
#include <cstdint>
#include "base/core/json.hpp"

namespace tarnivel::commands {

// Where everybody was in each second of a match, as far as the reviewed player's team can have known it, and how sure
// that is: "review_position_candidates_v1". Null when nothing is known. Takes what gather_position_tracks takes.
Json build_position_candidates(const Json& coach_timeline, const Json& observations, std::int64_t game_id);

}
