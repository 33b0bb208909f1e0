/*
 * Turns one tick's evidence about the lane into at most one status signal. evaluate_top_status
 * drops its memory when the evidence can't be used or doesn't continue the earlier frames, then
 * gathers candidates, sorts them by priority and takes the first as the decision, with the rest
 * going along as suppressed. DecisionHold lives in the state from tick to tick and turns a fresh
 * "go" into "prepare" until the same decision has held for long enough. The limiting causes and
 * the signal come last, after that change.
 */
#include "coach/lanes/top_status.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"
#include "coach/lanes/status_record.hpp"
#include "coach/lanes/top_candidates.hpp"

namespace tarnivel::coach {

namespace {

bool is_admitted(const TopStatusEvidence& evidence, std::uint64_t now_ms) {
    // The times are unsigned, so an observation from the future, such as 5000 seen at 4000, must
    // be refused before the subtraction can wrap round. An empty frame id is refused too:
    // DecisionHold could not tell it from its own cleared frame_id_ and would not count the frame.
    return evidence.observed_at_ms <= now_ms && now_ms - evidence.observed_at_ms <= frame_window_ms(evidence) &&
           !evidence.source_frame_id.empty();
}

std::vector<RoleStatusCandidate> find_candidates(const TopStatusEvidence& evidence, const TradeBalance& balance,
                                                 const LaneOpportunity& opportunity) {
    auto candidates = propose_top_actions(evidence, balance);
    if (opportunity.decision && evidence.visual_source)
        candidates.push_back(propose_opportunity(*opportunity.decision));
    std::erase_if(candidates, std::not_fn(keeps_status_notice));
    // Candidates of equal priority keep the order in which they were proposed, so the opportunity,
    // appended last, loses a tie.
    std::ranges::stable_sort(candidates, std::greater(), &RoleStatusCandidate::priority);
    return candidates;
}

// What must stay the same for a decision to be the same
std::string identity_of(const RoleDecision& decision) {
    // Priority is left out, so a shift in it alone doesn't restart the hold, whereas a gate that
    // becomes blocked or missing does.
    const RoleStatusCandidate& selected = decision.selected;
    return fmt::format("{}:{}:{}:{}:{}:{}:{}:{}:{}", selected.action, selected.candidate_action, decision.target_lane(),
                       decision.target_champion(), selected.verdict, gate_list_text(selected.gates.blocked),
                       gate_list_text(selected.gates.missing), decision.evidence.opponent_health_source,
                       decision.evidence.duel_window);
}

void name_limiting_cause(RoleStatusCandidate& candidate) {
    const GateLists& gates = candidate.gates;
    if (!candidate.limiting_cause.empty() || gates.all_passed()) return;
    // A blocked gate outranks a missing one. Taking missing.front() relies on all_passed() being
    // true when both lists are empty.
    candidate.limiting_cause = gates.blocked.empty() ? gates.missing.front() : gates.blocked.front();
}

Json top_candidate_json(const RoleStatusCandidate& candidate) {
    const std::string_view cause = candidate.limiting_cause;
    return Json::object({{"action", candidate.action},
                         {"verdict", candidate.verdict},
                         {"limitingCause", cause.empty() ? Json() : Json(cause)},
                         {"passedGates", candidate.gates.passed},
                         {"missingGates", candidate.gates.missing},
                         {"blockedGates", candidate.gates.blocked}});
}

Json top_decision_record(const RoleDecision& decision) {
    // Both spans are the same three seconds on two clocks and must be changed together: evidence
    // from game time 600, observed at 50000 ms, expires at 603 and at 53000 ms.
    constexpr std::uint64_t expires_after_ms = 3000;
    constexpr double expires_after_seconds = 3;
    constexpr std::string_view not_connected = "observation_not_connected";
    const TopStatusEvidence& evidence = decision.evidence;
    Json suppressed = Json::array();
    for (const RoleStatusCandidate& each : decision.suppressed) suppressed.push(top_candidate_json(each));

    Json record = decision_record(decision);
    record.set("schemaVersion", "top_status_decision_v1");
    record.set("spacePolicy", decision.selected.action == "short_trade" && !decision.is_opportunity()
                                  ? "shared_lane_veto_v1"
                                  : "standard_action_gates");
    record.set("freshForMs", frame_window_ms(evidence));
    record.set("expiresAtGameTime", evidence.game_time + expires_after_seconds);
    record.set("expiresAtMs", evidence.observed_at_ms + expires_after_ms);
    record.set("decisionTrace", Json::object({{"suppressedCandidates", std::move(suppressed)}}));
    record.set("capabilities", Json::object({{"chase", not_connected},
                                             {"dive", not_connected},
                                             {"skill_window", not_connected},
                                             {"teleport", not_connected}}));
    return record;
}

Json top_status_signal(const RoleDecision& decision) {
    const RoleStatusCandidate& selected = decision.selected;
    const std::string_view lane = decision.target_lane(), champion = decision.target_champion();
    const std::string state_key =
        fmt::format("top_status_{}_{}_{}", selected.action, selected.verdict, lane.empty() ? "none" : lane);
    Json status = status_signal(
        {.role = "TOP",
         .verdict = selected.verdict,
         .state_key = state_key,
         .priority_key = fmt::format("status:top:{}:{}:{}:{}", state_key,
                                     champion.empty() ? "None" : fmt::format("Some(\"{}\")", champion),
                                     gate_list_text(selected.gates.missing), gate_list_text(selected.gates.blocked)),
         .priority = selected.priority,
         .game_time = decision.evidence.game_time,
         .decision = top_decision_record(decision)});
    Json& note = status.member("coachNote");
    note.set("schema_version", "coach_note_v1");
    note.set("message", "");
    note.set("taskProgressEligible", false);
    return compose_status_bubble_copy(std::move(status), selected.key, decision.copy_context());
}

}

bool DecisionHold::is_steady(std::string decision, const TopStatusEvidence& evidence) {
    constexpr int least_frames = 2;
    constexpr std::uint64_t least_ms = 1000;
    // A new decision starts again from zero, and the frame that brought it counts as the first if
    // it is newer than the last one observed. With frames at 10000, 10600 and 11200 ms, the second
    // makes two frames but only 600 ms; the third satisfies both limits. Repeated ticks on one
    // frame add nothing.
    if (decision != decision_) {
        decision_ = std::move(decision);
        since_ms_ = evidence.observed_at_ms;
        frame_id_.clear();
        frames_ = 0;
    }
    if (evidence.source_frame_id != frame_id_ && last_observed_at_ms_ < evidence.observed_at_ms) {
        ++frames_;
        frame_id_ = evidence.source_frame_id;
    }
    last_observed_at_ms_ = evidence.observed_at_ms;
    return frames_ >= least_frames && has_passed(since_ms_, evidence.observed_at_ms, least_ms);
}

Json evaluate_top_status(TopStatusState& state, const RoleView& view, const LaneOpportunity& opportunity,
                         const Json& lane_trade) {
    const std::uint64_t now = view.tick.now_ms;
    if (!view.evidence || !is_admitted(*view.evidence, now)) {
        state = {};
        return {};
    }
    const TopStatusEvidence& evidence = *view.evidence;
    // After a break only the frame sequence survives, so that neither an equipment change nor a
    // held decision from before it counts for what follows.
    if (!state.frames.goes_on_with(evidence, now)) state = {.frames = std::move(state.frames)};
    state.own_changes.follow(evidence, now);
    const auto opponent_change = detect_opponent_equipment_update(state.opponent_equipment, evidence, now);

    const TradeBalance balance(evidence, lane_trade);
    auto candidates = find_candidates(evidence, balance, opportunity);
    if (candidates.empty()) {
        // The hold forgets its decision but keeps the time, so this same frame can't count towards
        // a later decision.
        state.hold.clear(evidence.observed_at_ms);
        return {};
    }
    RoleStatusCandidate& selected = candidates.front();
    // The span points into candidates, so the vector must not grow or be sorted again while
    // decision is in use. With a single candidate the span is empty.
    const RoleDecision decision{.selected = selected,
                                .suppressed = std::span(candidates).subspan(1),
                                .evidence = evidence,
                                .balance = balance,
                                .opportunity = opportunity,
                                .recent_change = state.own_changes.recent(now),
                                .opponent_change = opponent_change};
    // is_steady comes first in the condition because it does the counting and has to run whatever
    // the verdict is. It is given the identity from before the verdict is lowered, so the lowering
    // itself doesn't look like a new decision on the next tick.
    if (!state.hold.is_steady(identity_of(decision), evidence) && selected.verdict == "go") {
        selected.verdict = "prepare";
        selected.key = "top_status.{action}.prepare.{lane}.stabilizing.v0";
        selected.gates.record("stable_distinct_observations", Answer::unknown);
    }
    // This follows the hold so that the gate recorded there can be named as the cause.
    std::ranges::for_each(candidates, name_limiting_cause);
    return top_status_signal(decision);
}

}
