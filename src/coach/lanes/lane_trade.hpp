#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// How the champions of the lane usually fare against each other: {tier: "favored", "neutral" or "unfavored", …}. Rates
// of few games hardly count. The prior is "lane_matchup_prior_v1"; without one the match-up is neutral.
Json evaluate_lane_trade(std::string_view role, const Json& matchup_prior);

}
