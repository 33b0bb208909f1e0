#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

namespace tarnivel::recording {

struct EvidenceSources {
    std::int64_t game_id = 0;
    const Json& scene_manifest;
    const Json& decision_context;          // services/recording/decision_context
    std::span<const Json> runtime_events;  // what the coach decided
    const Json& fallback_summary;          // of the recording, for a match without them
};
// For a review: what the coach decided in a match and what that rests on, bounded, and with what it can't prove:
// "postgame_evidence_bundle_v1"
Json build_evidence_bundle(const EvidenceSources& sources);

// Gives each scene of a review the evidence of its moment.
void postgame_evidence_episodes(Json& payload, const Json& bundle);

}
