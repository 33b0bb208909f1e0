#pragma once
#include <span>
#include "base/core/json.hpp"

namespace tarnivel {

// The match-history service's timeline in the shape of the League client's, which every reader expects: "frames" with
// "events", "participantFrames" and "timestamp". What already has frames stays as it is; what has none gets an empty
// list.
Json normalize_sgp_timeline(const Json& document);

std::size_t count_timeline_events(std::span<const Json> frames);

}
