#pragma once
#include <cstddef>
#include <cstdint>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// Puts what was recorded of the match into a review's payload, as much of it as the bytes that may still be added
// allow: the last step before it is sent. Reads files.
void add_match_state_samples(Json& payload, std::int64_t game_id, std::size_t room);

}
