#pragma once
#include "coach/lanes/lane_opportunity.hpp"
#include "coach/lanes/status_gates.hpp"

// What could be said to a laner in this moment. His role's evaluator proposes several candidates, and the one with the
// highest rank becomes his status. All texts here are constants.
namespace tarnivel::coach {

enum class CandidateState : std::uint8_t { ready, missing_evidence, blocked };
std::string_view candidate_state_name(CandidateState state);

struct RoleStatusCandidate {
    GateLists gates;
    Json evidence;                      // of its own; null when there is none
    std::string_view action;            // the kind of action
    std::string_view candidate_action;  // the action itself
    std::string_view verdict;           // "go", "prepare" or "danger"
    std::string_view key;               // of the status' wording
    std::uint8_t priority = 0;

    // What the conclusion says
    std::string_view limiting_cause;  // the gate that the action fails by; empty when it doesn't
    CandidateState state = CandidateState::ready;
    std::uint16_t rank = 0;
};

// An action whose gates haven't been asked yet
inline RoleStatusCandidate propose_action(std::string_view action, std::string_view verdict, std::string_view key,
                                          std::uint8_t priority) {
    return {.action = action, .candidate_action = action, .verdict = verdict, .key = key, .priority = priority};
}
RoleStatusCandidate propose_opportunity(const LaneOpportunityDecision& decision);

// Whether it may become a status: mere news may only when they are good or bad, or announce who comes back.
bool keeps_status_notice(const RoleStatusCandidate& candidate);

// What becomes of a candidate once its gates are known: an ADC or support whose action has to wait is told what to do
// instead.
void conclude_role_candidate(MatchRole role, RoleStatusCandidate& candidate);

Json role_candidate_json(const RoleStatusCandidate& candidate);

// The gate that weighs most; empty when there is none.
std::string_view limiting_gate(const std::vector<std::string_view>& gates);

}
