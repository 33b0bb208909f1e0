#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include "base/core/json.hpp"
#include "services/recording/match_state/visual_fields.hpp"

namespace tarnivel::recording {

struct MatchStateSource {
    std::int64_t game_id = 0;
    std::span<const Json> roster;       // of the review: who took part, by participant id
    std::optional<std::int64_t> focus;  // the reviewed player's id
    std::span<const Json> records;      // the recorded samples in the order of the match
    MinimapIdentity identity = MinimapIdentity::plain;
};
// What the recordings tell of each moment of a match, in the form that reviews read: "match_state_samples_v1". Records
// that aren't of this match, or have no time, are counted and left out.
Json build_match_state_samples(const MatchStateSource& source);

}
