#pragma once
#include "coach/context/status_copy.hpp"
#include "coach/lanes/lane_news.hpp"
#include "coach/lanes/status_candidate.hpp"
#include "coach/lanes/trade_balance.hpp"

// How a laner's status is written down: what was decided and from what, and the signal that carries it to the player.
namespace tarnivel::coach {

// A candidate that has won, and all that its record tells
struct RoleDecision {
    const RoleStatusCandidate& selected;
    std::span<const RoleStatusCandidate> suppressed;  // the others, best first
    const TopStatusEvidence& evidence;
    const TradeBalance& balance;
    const LaneOpportunity& opportunity;
    Json recent_change;
    std::optional<OpponentEquipmentNotice> opponent_change;

    // A chance in the lane says itself where it is, and who is concerned.
    bool is_opportunity() const {
        return opportunity.decision && opportunity.decision->candidate_action == selected.candidate_action;
    }
    std::string_view target_lane() const;      // empty when it isn't known
    std::string_view target_champion() const;  // likewise
    StatusCopyContext copy_context() const;    // for its wording
};
// What the records of all roles have in common
Json decision_record(const RoleDecision& decision);

struct StatusSignal {
    std::string_view role;
    std::string_view verdict;
    std::string state_key, priority_key;
    std::uint8_t priority = 0;
    double game_time = 0;
    Json decision;
};
// Still without its texts
Json status_signal(StatusSignal signal);

}
