#pragma once
#include <cstdint>
#include <optional>
#include "base/core/json.hpp"

// How much each player did for the outcome of a finished match.
namespace tarnivel {

// The scorecard ("match_impact_scorecard_v1") of a match; one that can't be scored says so in its status.
Json score_match_impact(const Json& detail, const Json* timeline = nullptr);

// One player's place in it; an id of 0 isn't known. Nothing when the match wasn't scored.
std::optional<Json> derive_match_impact_badges(const Json& scorecard, std::int64_t participant_id,
                                               std::int64_t champion_id, std::int64_t team_id, bool badges_enabled);

}
