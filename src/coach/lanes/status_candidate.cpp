/*
 * Turns a proposed action and the answers of its gates into a candidate that can be ranked against
 * others and written out as JSON. conclude_role_candidate derives the state and the limiting gate
 * from the gate lists, then a branch for the role or the action sets the rank and may replace
 * action, verdict and key through the conclusion tables. The gate lists have to be complete before
 * that call, and role_candidate_json belongs after it, because the texts are looked up by the
 * final key. Gates are compared by their text, so a misspelt gate silently falls through to the
 * last table row.
 */
#include "coach/lanes/status_candidate.hpp"
#include <algorithm>
#include <array>
#include "base/core/text.hpp"
#include "coach/context/status_bubble.hpp"
#include "coach/context/status_copy.hpp"
#include "coach/context/status_variants.hpp"

namespace tarnivel::coach {

namespace {

// Earlier gates weigh more: limiting_gate walks this list and takes the first entry that the
// candidate also has. A gate that isn't listed here can only become the limiting one when no
// listed gate stands beside it.
constexpr std::array gate_precedence = std::to_array<std::string_view>(
    {"self_health", "self_resource", "lane_position_safe", "local_numbers", "no_uncovered_extra_threat",
     "no_close_enemy", "safe_reset", "safe_entry", "safe_approach", "wave_hp_mass", "partner_alive", "partner_near",
     "partner_health", "partner_resource", "wave_can_leave", "nearby_team_ready", "nearby_allies_ready"});

// What the two at the bottom are told instead, by the gate that stands against the action
struct Conclusion {
    // An empty gate marks the last row, which conclusion_for also returns for gates without a row.
    std::string_view gate;
    std::string_view action;  // empty: the same
    // The second key replaces the first for a support, and stays empty where both roles share the
    // wording.
    std::string_view key, key_of_support;
    // Read for blocked actions only. The rows for missing evidence leave it at 0, since their rank
    // comes from the candidate's priority.
    std::uint16_t rank = 0;
};
// The two literals join to one key ending in "{role}.{lane}". Five threat gates share it, so their
// rows differ in nothing but the gate.
constexpr std::string_view threat_key =
    "role_conclusion.blocked.no_uncovered_extra_threat+no_close_enemy+safe_reset+safe_entry+safe_approach.{role}.{"
    "lane}";
// These ranks replace the priority, so a blocked action of priority 90 that fails by self_health
// gets 180, not 90. The row without a gate must stay last, because conclusion_for falls back on
// the last one.
constexpr Conclusion blocked_conclusions[] = {
    {"self_health", "supply_check", "role_conclusion.blocked.self_health.{role}.{lane}", {}, 180},
    {"self_resource", "supply_check", "role_conclusion.blocked.self_resource.{role}.{lane}", {}, 180},
    {"lane_position_safe", "hold", "role_conclusion.blocked.lane_position_safe.{role}.{lane}", {}, 175},
    {"local_numbers", "hold", "role_conclusion.blocked.local_numbers.{role}.{lane}", {}, 175},
    {"no_uncovered_extra_threat", "hold", threat_key, {}, 175},
    {"no_close_enemy", "hold", threat_key, {}, 175},
    {"safe_reset", "hold", threat_key, {}, 175},
    {"safe_entry", "hold", threat_key, {}, 175},
    {"safe_approach", "hold", threat_key, {}, 175},
    {"wave_hp_mass", "wave_wait", "role_conclusion.blocked.wave_hp_mass.{role}.{lane}", {}, 158},
    {"partner_health", "hold", "role_conclusion.blocked.partner_health.{role}.{lane}", {}, 155},
    {"partner_resource", "hold", "role_conclusion.blocked.partner_resource.{role}.{lane}", {}, 155},
    {"wave_can_leave", "hold", "role_conclusion.blocked.wave_can_leave.{role}.{lane}", {}, 155},
    {"partner_alive", "", "role_conclusion.blocked.partner_alive.adc.{role}.{lane}",
     "role_conclusion.blocked.partner_alive.support.{role}.{lane}", 150},
    {"partner_near", "", "role_conclusion.blocked.partner_near.adc.{role}.{lane}",
     "role_conclusion.blocked.partner_near.support.{role}.{lane}", 150},
    {"", "", "role_conclusion.blocked.other.{role}.{lane}", {}, 140}};

constexpr std::string_view place_key =
    "role_conclusion.missing.lane_position_safe+safe_entry+safe_approach+safe_reset.{role}.{lane}";
// No row changes the action here: while evidence is missing, only the key changes. The row without
// a gate has to stay last here too.
constexpr Conclusion missing_conclusions[] = {
    {"self_health", "", "role_conclusion.missing.self_health+self_resource.{role}.{lane}"},
    {"self_resource", "", "role_conclusion.missing.self_health+self_resource.{role}.{lane}"},
    {"local_numbers", "", "role_conclusion.missing.local_numbers.{role}.{lane}"},
    {"lane_position_safe", "", place_key},
    {"safe_entry", "", place_key},
    {"safe_approach", "", place_key},
    {"safe_reset", "", place_key},
    {"partner_alive", "", "role_conclusion.missing.partner_alive_or_near.adc.{role}.{lane}",
     "role_conclusion.missing.partner_alive_or_near.support.{role}.{lane}"},
    {"partner_near", "", "role_conclusion.missing.partner_alive_or_near.adc.{role}.{lane}",
     "role_conclusion.missing.partner_alive_or_near.support.{role}.{lane}"},
    {"partner_health", "", "role_conclusion.missing.partner_health+partner_resource.{role}.{lane}"},
    {"partner_resource", "", "role_conclusion.missing.partner_health+partner_resource.{role}.{lane}"},
    {"wave_can_leave", "", "role_conclusion.missing.wave_can_leave.{role}.{lane}"},
    {"", "", "role_conclusion.missing.other.{role}.{lane}"}};

// The last one is for all other gates.
const Conclusion& conclusion_for(std::span<const Conclusion> conclusions, std::string_view gate) {
    // The result refers into one of the constant tables, so it stays valid. The table must not be
    // empty, as back() would have nothing to return.
    const auto found = std::ranges::find(conclusions, gate, &Conclusion::gate);
    return found == conclusions.end() ? conclusions.back() : *found;
}

// Leaves candidate_action alone, so the JSON still shows which action was held back when the
// action itself becomes "hold" or "supply_check".
void take_key(RoleStatusCandidate& candidate, const Conclusion& conclusion, MatchRole role) {
    candidate.key =
        role == MatchRole::support && !conclusion.key_of_support.empty() ? conclusion.key_of_support : conclusion.key;
    if (!conclusion.action.empty()) candidate.action = conclusion.action;
}

void conclude_mid_trade(RoleStatusCandidate& candidate) {
    const auto& blocked = candidate.gates.blocked;
    if (candidate.verdict == "danger") {
        // This gate isn't in gate_precedence, so limiting_gate would prefer a listed gate over it.
        // A warning names it as the cause nevertheless, and keeps its key and its rank.
        constexpr std::string_view first = "enemy_key_level_first";
        if (std::ranges::find(blocked, first) != blocked.end()) candidate.limiting_cause = first;
        return;
    }
    if (candidate.verdict == "go" && candidate.state == CandidateState::ready) candidate.rank = 64;
    // Key and cause are replaced together, so that the wording and the gate it is about stay in
    // step. Without a copy both remain as they were.
    if (const auto copy = trade_copy_key(blocked, candidate.gates.missing)) {
        candidate.key = copy->key;
        candidate.limiting_cause = copy->gate;
    }
}

void conclude_at_bottom(MatchRole role, RoleStatusCandidate& candidate) {
    // Widened from eight bits; the highest sum, 255 + 300 = 555, fits the rank.
    const std::uint16_t priority = candidate.priority;
    // Asked before the state, so a danger keeps its verdict, action and key even when gates are
    // blocked or missing.
    if (candidate.verdict == "danger") {
        candidate.rank = priority + 300;
        return;
    }
    if (candidate.state == CandidateState::ready) {
        // Actions that only prepare something get less: with priority 60, a ready "supply_check"
        // ranks 160 and another ready action 260. The first can thus fall below a blocked action's
        // 180, the second can't.
        candidate.rank =
            priority + (one_of(candidate.action, {"vision_check", "supply_check", "wave_wait"}) ? 100 : 200);
        return;
    }
    // From here on the action isn't ready, so a "go" must not survive.
    candidate.verdict = "prepare";
    if (candidate.state == CandidateState::blocked) {
        const Conclusion& conclusion = conclusion_for(blocked_conclusions, candidate.limiting_cause);
        take_key(candidate, conclusion, role);
        candidate.rank = conclusion.rank;
    } else if (one_of(candidate.action, {"supply_check", "recall"})) {
        candidate.action = "supply_check";
        candidate.key = "role_conclusion.missing.recall_or_supply.{role}.{lane}";
        candidate.rank = 145;
    } else {
        take_key(candidate, conclusion_for(missing_conclusions, candidate.limiting_cause), role);
        // Capped below the blocked conclusions, whose lowest rank is 140: priority 120 becomes 99,
        // priority 40 stays 40.
        candidate.rank = std::min<std::uint16_t>(priority, 99);
    }
}

}

std::string_view candidate_state_name(CandidateState state) {
    return state == CandidateState::ready ? "ready" : state == CandidateState::blocked ? "blocked" : "missing_evidence";
}

// State, cause and rank keep their defaults, so the candidate looks ready with rank 0 until
// conclude_role_candidate has run.
RoleStatusCandidate propose_opportunity(const LaneOpportunityDecision& decision) {
    return {.gates = decision.gates,
            .action = decision.action,
            .candidate_action = decision.candidate_action,
            .verdict = decision.verdict,
            .key = decision.status_key,
            .priority = decision.priority};
}

// The answer can change with the conclusion: a "state_change" with "go" passes, but once
// partner_alive blocks it at the bottom its verdict is "prepare" and it no longer does.
bool keeps_status_notice(const RoleStatusCandidate& candidate) {
    return candidate.candidate_action == "enemy_lane_return" || one_of(candidate.verdict, {"danger", "go"}) ||
           !one_of(candidate.action, {"state_change", "opponent_update", "equipment_change"});
}

// With "partner_near" and "self_health" given in this order the answer is "self_health", since the
// precedence decides and not the order of the gates. If none is listed, the first one given is
// taken.
std::string_view limiting_gate(const std::vector<std::string_view>& gates) {
    const auto found = std::ranges::find_first_of(gate_precedence, gates);
    return found != gate_precedence.end() ? *found : gates.empty() ? std::string_view() : gates.front();
}

void conclude_role_candidate(MatchRole role, RoleStatusCandidate& candidate) {
    const GateLists& gates = candidate.gates;
    // One blocked gate outweighs any number of missing ones, and the missing ones are then left
    // out of the search for the cause as well.
    candidate.state = !gates.blocked.empty()   ? CandidateState::blocked
                      : !gates.missing.empty() ? CandidateState::missing_evidence
                                               : CandidateState::ready;
    candidate.limiting_cause = limiting_gate(gates.blocked.empty() ? gates.missing : gates.blocked);
    // The rank that stays for roles and actions without a branch of their own below.
    candidate.rank = candidate.priority;
    const bool is_at_bottom = one_of(role, {MatchRole::adc, MatchRole::support});
    // Push opportunities and short trades are asked before the role, so at the bottom they keep
    // their own verdict, action and key instead of getting a conclusion from the tables.
    if (is_push_opportunity_key(candidate.candidate_action)) {
        const bool is_sure = candidate.verdict == "go" && candidate.state == CandidateState::ready;
        if (is_at_bottom) candidate.rank = is_sure ? 280 : 265;
    } else if (candidate.candidate_action == "bot_short_trade") {
        candidate.rank = 251;
    } else if (is_at_bottom) {
        conclude_at_bottom(role, candidate);
    } else if (role == MatchRole::mid && candidate.action == "short_trade") {
        conclude_mid_trade(candidate);
    }
}

Json role_candidate_json(const RoleStatusCandidate& candidate) {
    // Only the texts found by the key are written, not the key itself.
    const auto [label, options] = status_copy_texts(candidate.key);
    return Json::object({{"action", candidate.action},
                         {"verdict", candidate.verdict},
                         {"candidateAction", candidate.candidate_action},
                         {"candidateState", candidate_state_name(candidate.state)},
                         {"limitingCause", candidate.limiting_cause.empty() ? Json() : Json(candidate.limiting_cause)},
                         {"effectiveRank", candidate.rank},
                         {"label", label},
                         {"short", options},
                         {"passedGates", candidate.gates.passed},
                         {"missingGates", candidate.gates.missing},
                         {"blockedGates", candidate.gates.blocked}});
}

}
