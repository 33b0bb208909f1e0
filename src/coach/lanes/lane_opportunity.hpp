#pragma once
#include <optional>
#include <string>
#include "coach/lanes/lane_opportunity_state.hpp"
#include "coach/lanes/status_gates.hpp"

// Chances that an opponent's absence opens in the player's lane, and his return, as a status.
namespace tarnivel::coach {

struct LaneOpportunityDecision {
    GateLists gates;
    std::string target_champion;        // empty at the bottom, where there are two
    std::string_view candidate_action;  // "enemy_lane_return", "opponent_dead_push" or "bot_numbers_press"
    std::string_view action;            // "state_change" or "push_lane"
    std::string_view verdict;           // "prepare" or "go"
    std::string_view status_key;        // of the status' wording
    std::string_view lane;              // "top", "mid" or "bot"
    std::uint8_t priority = 0;
};
struct LaneOpportunity {
    Json evidence;                                    // "lane_opportunity_v1"; null when there is nothing to say
    std::optional<LaneOpportunityDecision> decision;  // none when there is only evidence
};
// The match key tells matches, roles and champions apart.
LaneOpportunity evaluate_lane_opportunity(LaneOpportunityState& state, const RoleView& view,
                                          std::string_view match_key);

// The player is dead: where he was says nothing any more.
void mark_player_dead(LaneOpportunityState& state);

}
