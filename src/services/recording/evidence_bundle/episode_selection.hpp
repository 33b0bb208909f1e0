#pragma once
#include "base/core/json.hpp"

namespace tarnivel::recording {

// The episodes worth most, 24 at most, with every kind and every phase of the match among them. Each tells in
// "selection" why it is there.
Json::Items select_evidence_episodes(const Json::Items& episodes);

std::uint64_t episode_priority_score(const Json& episode, std::uint64_t latest_end_ms);

}
