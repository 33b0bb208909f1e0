#include "base/game/match_impact.hpp"
#include "base/core/missing.hpp"

namespace tarnivel {

Json score_match_impact(const Json&, const Json*) { return missing<"match impact: scorecard", Json>(); }

std::optional<Json> derive_match_impact_badges(const Json&, std::int64_t, std::int64_t, std::int64_t, bool) {
    return missing<"match impact: badges">();
}

}
