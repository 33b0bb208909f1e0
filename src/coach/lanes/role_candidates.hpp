#pragma once
#include "coach/lanes/status_candidate.hpp"
#include "coach/lanes/trade_balance.hpp"

namespace tarnivel::coach {

// What the evidence suggests to a player in the middle or at the bottom, in no order of weight
std::vector<RoleStatusCandidate> propose_role_actions(const TopStatusEvidence& evidence, const TradeBalance& balance);

}
