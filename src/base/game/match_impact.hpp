#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"

// How much each player did for the outcome of a finished match.
namespace tarnivel {

namespace match_impact {
struct FrozenModel;
const FrozenModel* frozen_model();
}

struct MatchImpactOptions {
    bool with_audit = false;  // tells how each score came about
    const match_impact::FrozenModel* model = match_impact::frozen_model();
};

// The scorecard ("match_impact_scorecard_v1") of a match; one that can't be scored says so in its status. A timeline
// makes it surer of the order.
Json score_match_impact(const Json& detail, const Json* timeline = nullptr, const MatchImpactOptions& options = {});

// The same for the same documents: whether a stored scorecard is still theirs.
std::string match_impact_input_hash(const Json& detail, const Json* timeline = nullptr,
                                    const match_impact::FrozenModel* model = match_impact::frozen_model());

// One player's place in it; an id of 0 isn't known. Nothing when the match wasn't scored.
std::optional<Json> derive_match_impact_badges(const Json& scorecard, std::int64_t participant_id,
                                               std::int64_t champion_id, std::int64_t team_id, bool badges_enabled);
bool match_impact_badges_enabled();  // by an environment variable; off without it

}
