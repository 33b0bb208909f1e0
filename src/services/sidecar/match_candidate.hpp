#pragma once
#include <cstdint>
#include "base/core/json.hpp"

namespace tarnivel::sidecar {

// The match as the game itself tells it, in the form that the sidecar understands. Its id is still "pending". Null for
// anything but a usual match of five against five.
struct MatchReading {
    const Json& snapshot;
    std::uint64_t taken_at_ms = 0;
    std::int64_t game_id = 0;
};
Json build_match_context_candidate(const MatchReading& reading, bool minimap_diagnostics = false);

}
