#pragma once
#include <optional>
#include <string>
#include <vector>
#include "services/recording/moments/moment_candidate.hpp"

// Some reminders warn of a fight: a countergank, or an enemy who roams. Whether it came is told by the official record
// of the match ("official_truth_v1").
namespace tarnivel::recording {

// Nothing when no fight followed that was the player's and had to do with the enemy whom the reminder was about.
std::optional<HighlightOutcome> compute_highlight_outcome(const Json& official, const MomentCandidate& candidate);

// Keeps those that a fight followed on, the best first.
void rank_highlight_candidates(std::vector<MomentCandidate>& candidates, const Json& official,
                               const LiveMoments& moments);

}
