#pragma once
#include "coach/lanes/status_candidate.hpp"
#include "coach/lanes/trade_balance.hpp"

namespace tarnivel::coach {

// What the evidence suggests to a top laner, in no order of weight
std::vector<RoleStatusCandidate> propose_top_actions(const TopStatusEvidence& evidence, const TradeBalance& balance);

}
