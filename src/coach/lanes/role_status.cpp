/*
 * Picks the one status for a player in mid or at the bottom and records what it was chosen over.
 * evaluate_bot_levels_status takes the visual evidence or builds a substitute from the game's own
 * data, updates the memory of earlier ticks, gathers candidates from the role actions, the lane
 * opportunity and the enemy pair's levels, and ranks them. The first becomes the signal and the
 * rest go into its trace. If there is no evidence at all, decide_lane_role_status answers from the
 * opportunity alone.
 */
#include "coach/lanes/role_status.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/lanes/role_candidates.hpp"
#include "coach/lanes/status_record.hpp"
#include "coach/lanes/teammates.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

// A chance to trade at the bottom comes and goes with every step; it must last for a moment.
void hold_back_trade(std::optional<BotLevelsState::TradeHold>& hold, std::vector<RoleStatusCandidate>& candidates,
                     std::uint64_t observed_at_ms) {
    constexpr std::uint64_t least_ms = 1000, longest_gap_ms = 2500;
    const auto trade = std::ranges::find(candidates, "bot_short_trade", &RoleStatusCandidate::candidate_action);
    // One evaluation without the trade ends the hold, and the waiting begins anew.
    if (trade == candidates.end()) {
        hold.reset();
        return;
    }
    // The first comparison of times keeps the unsigned subtraction from wrapping around. Seen at
    // 10000, 10600 and 11000 ms, the trade is taken out twice and let through the third time;
    // after a gap of more than 2500 ms the count starts again.
    const bool goes_on =
        hold && observed_at_ms >= hold->last_seen_ms && observed_at_ms - hold->last_seen_ms <= longest_gap_ms;
    hold = {.since_ms = goes_on ? hold->since_ms : observed_at_ms, .last_seen_ms = observed_at_ms};
    if (observed_at_ms - hold->since_ms < least_ms) candidates.erase(trade);
}

void rank(MatchRole role, std::vector<RoleStatusCandidate>& candidates) {
    // Candidates that don't qualify go first, and the others are concluded before they are
    // compared by rank, highest first. Equal ranks keep the order in which they were proposed.
    std::erase_if(candidates, std::not_fn(keeps_status_notice));
    for (RoleStatusCandidate& candidate : candidates) conclude_role_candidate(role, candidate);
    std::ranges::stable_sort(candidates, std::greater(), &RoleStatusCandidate::rank);
}

// Whom the decision is about. A pair of enemies has no name.
Json named_target(const RoleDecision& decision) {
    if (!decision.selected.evidence.is_null()) return {};
    std::string_view champion = decision.target_champion();
    if (champion.empty() && !decision.is_opportunity())
        champion = text_of(decision.evidence.opponent_item_mechanics["champion"]);
    return champion.empty() ? Json() : Json(champion);
}

Json space_policy(const RoleDecision& decision) {
    if (decision.is_opportunity()) return {};
    const bool is_mid_trade =
        decision.evidence.role == MatchRole::mid && decision.selected.candidate_action == "short_trade";
    return is_mid_trade ? "shared_lane_veto_v1" : "action_specific";
}

Json role_decision_record(const RoleDecision& decision, const BotLevelsSample* levels) {
    const RoleStatusCandidate& selected = decision.selected;
    const TopStatusEvidence& evidence = decision.evidence;
    Json suppressed = Json::array();
    for (const RoleStatusCandidate& each : decision.suppressed) suppressed.push(role_candidate_json(each));

    Json record = decision_record(decision);
    record.set("schemaVersion", "role_status_decision_v1");
    record.set("candidateState", candidate_state_name(selected.state));
    record.set("effectiveRank", selected.rank);
    record.set("targetChampion", named_target(decision));
    if (decision.is_opportunity() || !selected.evidence.is_null()) record.set("objective", nullptr);
    record.set("freshForMs", evidence.fresh_for_ms);
    record.set("spacePolicy", space_policy(decision));
    record.set("nearbyEnemies", evidence.near_enemy_count);
    record.set("companions", companion_status_rows(evidence.teammates));
    // A selected pair of enemies brings its own evidence, which goes before the sample of this
    // tick; with neither the field is null.
    record.set("botLevels", !selected.evidence.is_null() ? selected.evidence
                            : levels                     ? bot_levels_json(*levels)
                                                         : Json());
    record.set("decisionTrace", Json::object({{"suppressedCandidates", std::move(suppressed)}}));
    return record;
}

Json role_status_signal(const RoleDecision& decision, const BotLevelsSample* levels) {
    const RoleStatusCandidate& selected = decision.selected;
    const std::string_view role = match_role_label(decision.evidence.role);
    const std::string_view lane = decision.target_lane();
    const std::string state_key = fmt::format("{}_{}_{}_{}", ascii_lower(role), selected.action, selected.verdict,
                                              lane.empty() ? "unknown" : lane);
    // The open gates are part of the priority key but not of the state key, so a change of gates
    // alone gives a new priority key for the same state.
    Json status = status_signal(
        {.role = role,
         .verdict = selected.verdict,
         .state_key = state_key,
         .priority_key = fmt::format("status:{}:{}:{}:{}", role, state_key, gate_list_text(selected.gates.missing),
                                     gate_list_text(selected.gates.blocked)),
         .priority = selected.priority,
         .game_time = decision.evidence.game_time,
         .decision = role_decision_record(decision, levels)});
    status.set("taskProgressEligible", false);
    return compose_status_bubble_copy(std::move(status), selected.key, decision.copy_context());
}

}

Json evaluate_bot_levels_status(BotLevelsState& state, const RoleView& view, const LaneOpportunity& opportunity,
                                const Json& lane_trade) {
    const TickView& tick = view.tick;
    // Another role wipes the memory, so nothing from before a change of role is taken up again.
    if (!one_of(tick.role, {MatchRole::mid, MatchRole::adc, MatchRole::support})) {
        state = {};
        return {};
    }
    // The levels are observed before the ways out below, so ticks without evidence are observed as
    // well.
    const BotLevelsSample* levels = observe_bot_levels(state.levels, tick);
    // Without a fresh frame the game's own word has to do. A frame that doesn't show the player says more than none.
    std::optional<TopStatusEvidence> official;
    if (!view.evidence && !evidence::evidence_hp_ratio_fresh(view.visual_evidence, tick.now_ms))
        official = build_official_status_evidence(tick);
    const TopStatusEvidence* evidence = official ? &*official : view.evidence;
    if (!evidence) return decide_lane_role_status(tick.role, opportunity, tick.game_time);

    BotLevelsState::Decisions& memory = state.decisions;
    // A game time that runs backwards, from 900 to 12 for instance, drops the remembered changes
    // and the trade hold. The reset comes before anything else is read from the memory, so that
    // old and new times don't mix.
    if (evidence->game_time < memory.last_game_time) memory = {};
    memory.last_game_time = evidence->game_time;
    memory.own_changes.follow(*evidence, tick.now_ms);
    const auto opponent_change = detect_opponent_equipment_update(memory.opponent_equipment, *evidence, tick.now_ms);

    const TradeBalance balance(*evidence, lane_trade);
    auto candidates = propose_role_actions(*evidence, balance);
    // The hold is measured between observations, not ticks, so judging the same frame twice adds
    // nothing to it. The opportunity and the pair's risk are added afterwards and aren't held
    // back.
    hold_back_trade(memory.trade_hold, candidates, evidence->observed_at_ms);
    if (opportunity.decision) candidates.push_back(propose_opportunity(*opportunity.decision));
    if (levels)
        if (auto risk = enemy_pair_key_level_candidate(*levels, *evidence, tick.now_ms))
            candidates.push_back(std::move(*risk));
    rank(tick.role, candidates);
    // Past this check there is a front, and the span of the rest may start at 1. Its elements live
    // in the local list, so the signal has to be finished before this function returns.
    if (candidates.empty()) return {};
    return role_status_signal({.selected = candidates.front(),
                               .suppressed = std::span(candidates).subspan(1),
                               .evidence = *evidence,
                               .balance = balance,
                               .opportunity = opportunity,
                               .recent_change = memory.own_changes.recent(tick.now_ms),
                               .opponent_change = opponent_change},
                              levels);
}

// Builds the signal straight from one decision, without ranking; the result is null when there is
// none. It can serve the top role too, which gets its own schema version.
Json decide_lane_role_status(MatchRole own_role, const LaneOpportunity& opportunity, double game_time) {
    if (!opportunity.decision) return {};
    const std::string_view role = match_role_label(own_role);
    const LaneOpportunityDecision& decision = *opportunity.decision;
    const std::string state_key =
        fmt::format("{}_{}_{}_{}", ascii_lower(role), decision.action, decision.verdict, decision.lane);
    const Json gates = decision.gates.missing;
    // Any verdict but go is reported as missing evidence. The limiting cause is the first of the
    // missing gates, so their order matters.
    Json record = Json::object(
        {{"schemaVersion", own_role == MatchRole::top ? "top_status_decision_v1" : "role_status_decision_v1"},
         {"role", role},
         {"action", decision.action},
         {"candidateAction", decision.candidate_action},
         {"candidateState", decision.verdict == "go" ? "ready" : "missing_evidence"},
         {"limitingCause", gates[0]},
         {"targetLane", decision.lane},
         {"targetChampion", decision.target_champion.empty() ? Json() : Json(decision.target_champion)},
         {"verdict", decision.verdict},
         {"passedGates", decision.gates.passed},
         {"missingGates", gates},
         {"blockedGates", Json::array()},
         {"evidenceRefs", Json::array({"liveclientdata.allgamedata:official_lane_opportunity"})},
         {"gameTime", game_time},
         {"laneOpportunity", opportunity.evidence},
         {"taskProgressEligible", false}});
    // The record has no blocked gates, so the priority key ends with the missing ones.
    Json status = status_signal(
        {.role = role,
         .verdict = decision.verdict,
         .state_key = state_key,
         .priority_key = fmt::format("status:{}:{}:{}", role, state_key, gate_list_text(decision.gates.missing)),
         .priority = decision.priority,
         .game_time = game_time,
         .decision = std::move(record)});
    status.member("coachNote").set("taskProgressEligible", false);
    return compose_status_bubble_copy(std::move(status), decision.status_key,
                                      {.role = role, .lane = decision.lane, .action = decision.action});
}

}
