#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

namespace tarnivel::recording {

// For a review: what the recordings knew around the scenes of a match, before, at and after each, and what nobody can
// know of them ("decision_context_v1"). Names no player.
Json build_decision_context(std::int64_t game_id, const Json& scene_manifest, std::span<const Json> samples);

}
