#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/roles.hpp"

namespace tarnivel::coach {

// How the champions of the lane usually fare against each other: {tier: "favored", "neutral" or "unfavored", …}. Rates
// of few games hardly count. The prior is "lane_matchup_prior_v1"; without one the match-up is neutral.
Json evaluate_lane_trade(MatchRole role, const Json& matchup_prior);

}
