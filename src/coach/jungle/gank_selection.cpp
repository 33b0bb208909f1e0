/*
 * Decides which one of three offers a jungler is shown: a gank, the closing of a gank called
 * shortly before, or an objective. The helpers first name the kind of a gank and the reason to
 * skip it, and recent_gank_closure() checks whether the last called lane is lost.
 * select_gank_display_candidate() then takes the winner by a fixed order and lists the losers with
 * the reason they lost. Much of this rests on the prefixes of the state keys, so those must stay
 * in step with the code that builds them.
 */
#include "coach/jungle/gank_selection.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "coach/jungle/gank_states.hpp"

namespace tarnivel::coach {

namespace {

// The short time is for messages that tell to leave something alone.
constexpr std::uint64_t usual_hold_ms = 9000, short_hold_ms = 4500;

// The prefix covers both the rescue that is on and the one that is still pending, whatever the
// lane.
bool is_rescue(const GankCandidate& gank) { return gank.state_key.starts_with("gank_window_rescue"); }
bool is_counter(const GankCandidate& gank) { return gank.state_key.starts_with("gank_window_counter"); }
bool is_skip(const GankCandidate& gank) { return gank.state_key.starts_with("gank_window_skip"); }

// Empty while nothing speaks against the lane for sure.
std::string_view lost_cause(const LaneGankEvidence& lane) {
    // When both hold, the missing ally is the reason given.
    return lane.teammate_is_away() ? "ally_unavailable" : lane.enemies_are_dead() ? "enemy_dead" : "";
}

std::string_view kind_of(const GankOffer& gank) { return gank.kind.empty() ? "gank_window" : gank.kind; }

GankDisplayCandidate shown(const GankCandidate& status, std::string_view type, std::string_view reason) {
    return {status, type, reason, reason.empty() ? usual_hold_ms : short_hold_ms};
}

GankDisplayCandidate shown_objective(const GankCandidate& objective) {
    // Objectives carry no reason, so the state key decides how long they are held.
    return {objective, "objective_resource", "",
            objective.state_key == "objective_resource_skip" ? short_hold_ms : usual_hold_ms};
}

// The order is: a gank that is verified, a rescue or a countergank; a closure; an objective with
// the tone "danger" or "go"; another gank; another objective. So an unverified gank loses to an
// objective with "go" but wins over one with "prepare".
std::optional<GankDisplayCandidate> choose(const std::optional<GankOffer>& gank,
                                           const std::optional<GankClosure>& closure,
                                           const std::optional<GankCandidate>& objective) {
    if (gank && (gank->is_verified || is_rescue(gank->status) || is_counter(gank->status)))
        return shown(gank->status, kind_of(*gank), gank->reason);
    if (closure) return shown(closure->status, "gank_window_closure", closure->reason);
    if (objective && one_of(objective->tone, {"danger", "go"})) return shown_objective(*objective);
    if (gank) return shown(gank->status, kind_of(*gank), gank->reason);
    return objective ? std::optional(shown_objective(*objective)) : std::nullopt;
}

Json gank_candidate_json(std::string_view type, const GankCandidate& status, std::string_view reason) {
    return in_both_spellings({{"candidateType", type},
                              {"tone", status.tone},
                              {"label", status.label},
                              {"short", status.short_text},
                              {"stateKey", status.state_key},
                              {"kind", gank_action_of_state_key(status.state_key)},
                              {"priority", status.priority},
                              {"reason", reason}});
}

}

std::string_view gank_window_kind(const GankCandidate& gank, const LaneWindowRecord* window) {
    // The state key is asked before the window, so these three kinds are found even without a
    // window.
    if (is_counter(gank)) return "countergank_window";
    if (is_rescue(gank)) return "low_hp_rescue_window";
    if (is_skip(gank)) return "gank_verification_result";
    return !window ? "unknown" : window->camera_on_lane ? "verified_gank_window" : "gank_window";
}

std::string_view gank_skip_reason(const GankCandidate& gank, const LaneGankEvidence* lane) {
    if (!is_skip(gank)) return {};
    // Without evidence the lane can't be judged any more, which is a reason of its own. Otherwise
    // a lost cause comes before an escape, and the last reason is left when neither applies.
    if (!lane) return "lost_window";
    if (const auto cause = lost_cause(*lane); !cause.empty()) return cause;
    return enemy_escape_blocks_gank(*lane) ? "target_escape_blocks" : "verified_not_gankable";
}

// Gives a closure when the last light was a gank, is at most 5000 ms old, names its lane, and that
// lane is now a lost cause. While the gank can still succeed, the result is empty.
std::optional<GankClosure> recent_gank_closure(const StatusLightEntry* last_gank, const LaneGanks& lanes,
                                               std::uint64_t now_ms) {
    constexpr std::uint64_t recent_ms = 5000;
    if (!last_gank || !is_gank_action(last_gank->action) || last_gank->lane.empty() ||
        ms_since(last_gank->taken_at_ms, now_ms) > recent_ms)
        return {};
    const std::string_view reason = lost_cause(lane_evidence_for(lanes, last_gank->lane));
    if (reason.empty()) return {};
    return GankClosure{gank_window_skip_state(last_gank->lane), reason};
}

std::optional<GankCandidateSelection> select_gank_display_candidate(const std::optional<GankOffer>& gank,
                                                                    const std::optional<GankClosure>& closure,
                                                                    const std::optional<GankCandidate>& objective) {
    auto selected = choose(gank, closure, objective);
    if (!selected) return {};
    // A reference into the selection, so it must not be read after the move at the end.
    const std::string& state = selected->status.state_key;
    const std::string_view type = selected->candidate_type;
    std::vector<Json> suppressed;
    // An offer with the same state key as the winner would show the same state, so it isn't listed
    // as suppressed.
    if (gank && gank->status.state_key != state)
        suppressed.push_back(gank_candidate_json(
            kind_of(*gank), gank->status,
            type == "objective_resource" ? "objective_has_current_display_priority" : "lower_priority_gank_candidate"));
    // A skipped gank and a closure of the same lane share a state key, so the reason is compared
    // too. A shown skip for "target_escape_blocks" still lists a closure for "enemy_dead".
    if (closure && (closure->status.state_key != state || closure->reason != selected->reason))
        suppressed.push_back(
            gank_candidate_json("gank_window_closure", closure->status, "lower_priority_closure_candidate"));
    if (objective && objective->state_key != state) {
        // The rescue is named separately because its type doesn't contain "gank".
        const bool is_lane_now = type.contains("gank") || type == "low_hp_rescue_window";
        suppressed.push_back(gank_candidate_json(
            "objective_resource", *objective,
            is_lane_now ? "suppressed_by_time_sensitive_lane_window" : "lower_priority_objective_candidate"));
    }
    return GankCandidateSelection{std::move(*selected), std::move(suppressed)};
}

}
