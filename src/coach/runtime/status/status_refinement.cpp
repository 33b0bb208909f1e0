/*
 * Checks a finished status against the current frame in up to three passes. The gank pass comes
 * first and may replace the whole status or make one from nothing, so it takes and gives it by
 * value. The passes for the jungler's own state and for the ally then alter the bubble in place,
 * and lower only a "go" tone. Doubt is treated differently: a stale frame leaves a gank as it
 * stands, but unknown health of the jungler turns it into "prepare".
 */
#include "coach/runtime/status/status_refinement.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "coach/context/status_bubble.hpp"
#include "coach/context/status_copy.hpp"
#include "coach/jungle/jungle_immediate.hpp"
#include "coach/jungle/lane_plan.hpp"
#include "coach/lanes/side_by_side.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

// Upper limit for a frame's age, however long the frame itself claims to be fresh.
constexpr std::uint64_t longest_frame_ms = 3000;
constexpr double low_own_health = 0.32;

// The gank

bool is_current(const TopStatusEvidence& frame, const Json& visual_evidence, std::uint64_t now_ms) {
    // A frame that claims 5000 ms is cut to 3000, so one observed at 10000 serves up to and
    // including 13000.
    const std::uint64_t span = std::min(frame.fresh_for_ms, longest_frame_ms);
    // The frame must come from the picture that the evidence describes, hence the comparison of
    // frame ids; otherwise the minions of one picture would be judged by another. now_ms is
    // compared with the time of observation first because the subtraction is unsigned: a frame
    // from the future would give a huge age.
    return frame.role == MatchRole::jungle && frame.visual_source && !frame.local_threat &&
           now_ms >= frame.observed_at_ms && now_ms - frame.observed_at_ms <= span &&
           evidence::evidence_hp_ratio_fresh(visual_evidence, now_ms) &&
           visual_evidence["sourceFrameId"].as_text() == frame.source_frame_id;
}

// These can't wait for minions.
bool is_urgent(const Json& bubble) {
    // One sign is enough: the tone, a word in the state key, the selected candidate or a rescue
    // window. The key is read in either spelling.
    const std::string_view state = json_first_string(bubble, {"stateKey", "state_key"});
    const auto candidate = bubble["evidence"]["selectedCandidateType"].as_text();
    return bubble["tone"].as_text() == "danger" || state.contains("rescue") || state.contains("counter") ||
           state.contains("teamfight") || candidate == "survival" || candidate == "countergank_window" ||
           candidate == "low_hp_rescue_window" || bubble["evidence"]["lowHpRescueWindow"].is_object();
}

// The lane of a gank that would be below its threshold without the bonus for the minions' number; else empty.
std::string_view count_dependent_lane(const Json& bubble) {
    const Json& evidence = bubble["evidence"];
    const std::string_view lane = evidence["jungleGankWindow"]["lane"].as_text().value_or("");
    if (bubble["tone"].as_text() != "go" ||
        !json_first_string(bubble, {"stateKey", "state_key"}).starts_with("gank_window_go_") ||
        (lane != "top" && lane != "mid" && lane != "bot"))
        return {};
    // The lane names the member, as in "topLane", which is why the other lane names were turned
    // away above.
    const Json& record = evidence[std::string(lane) + "Lane"];
    const Json& bias = lane_in_plan_record(evidence["junglePlanLaneBias"], lane);
    const auto minions = record["minionDelta"].as_f64(), permission = record["cameraGankPermissionScore"].as_f64();
    const auto modifier = bias["scoreModifier"].as_f64(), threshold = bias["cameraGoThreshold"].as_f64();
    // A missing number or an unverified count means that the bonus can't be worked out, and the
    // gank then stands as it is. The negated comparison turns away a negative difference and one
    // that is not a number.
    if (record["cameraMinionCountVerified"].as_bool() != true || !minions || !permission || !modifier || !threshold ||
        !(*minions >= 0))
        return {};
    // The permission score is taken to contain the bonus already, so it is subtracted here: 12 for
    // a lead of two minions or more, else 5. With permission 70, modifier 0 and threshold 62, a
    // lead of two gives 58 without the bonus and 70 with it, so the lane is returned. A lead of
    // one gives 65, which reaches the threshold by itself, so the result is empty.
    auto score = [&](double bonus) { return std::clamp(std::round(*permission - bonus + *modifier), 0.0, 100.0); };
    const double bonus = *minions >= 2 ? 12 : 5;
    return score(bonus) < *threshold && *threshold <= score(0) ? lane : std::string_view();
}

// Stable darkness just ahead, where the player goes near it
bool vision_check_is_due(const TopStatusEvidence& frame) {
    // Darkness alone is not enough, and an unknown answer counts as no.
    return frame.forward_dark_zone == Answer::yes &&
           (frame.off_lane_zone || frame.overextended == Answer::yes || frame.near_objective_pit);
}

// The ally

struct Dependency {
    // An unknown role together with exists means that any ally will do; without exists the role
    // has no meaning.
    bool exists = false;
    MatchRole role = MatchRole::unknown;  // when any ally will do
};

// The candidate key is looked at before the action, so a short trade in the bottom lane keeps its
// partner whatever its action is. The ADC depends on the support there, and any other role on the
// ADC.
Dependency dependency_of(std::string_view key, std::string_view action, MatchRole own_role) {
    if (key == "bot_short_trade") return {true, own_role == MatchRole::adc ? MatchRole::support : MatchRole::adc};
    if (action == "teamfight" || action == "follow_fight" || action == "resource_support") return {true};
    if (action == "protect_carry") return {true, MatchRole::adc};
    if (action == "farm_with_cover") return {true, MatchRole::support};
    return {};
}

// An ally whose distance isn't known is placed just beyond the limit and so isn't near; unknown
// life doesn't count as alive either.
bool stands_near(const TeammateState& ally) {
    return ally.alive == Answer::yes && ally.exact_distance.value_or(near_distance + 1) <= near_distance;
}

// The tracked member must be found near in this frame too, by champion and lane together, before
// its troubles count. Recent damage is enough by itself. Separating counts only beyond
// side_by_side, and a missing distance is taken as 0, so it doesn't count.
bool ally_needs_recheck(const Json& member, const TopStatusEvidence& frame, MatchRole role) {
    const auto champion = member["champion"].as_text();
    const MatchRole lane = match_role_named(text_of(member["role"]));
    const bool is_near = std::ranges::any_of(frame.teammates, [&](const TeammateState& ally) {
        return ally.champion_key == champion && ally.lane == lane && stands_near(ally);
    });
    if (!is_near || member["localObserved"].as_bool() != true || member["alive"].as_bool() != true ||
        (role != MatchRole::unknown && lane != role))
        return false;
    return member["recentDamage"].as_bool() == true ||
           (member["separating"].as_bool() == true && member["distance"].as_f64().value_or(0) > side_by_side);
}

// Looks for a replacement for the changed ally: someone else who is near, alive, healthy enough
// and has mana. Unknown health is taken as 0 and unknown mana as not ready.
bool nearby_other_ally_observed(const TopStatusEvidence& frame, const Json& member) {
    return std::ranges::any_of(frame.teammates, [&](const TeammateState& ally) {
        return ally.champion_key != member["champion"].as_text() && stands_near(ally) &&
               ally.hp_ratio.value_or(0) >= enough_health && ally.mana_ok == Answer::yes;
    });
}

// The key is read in either spelling but written as stateKey. Callers apply the copy first, while
// the key that its {state_key} refers to has no suffix yet.
void add_state_suffix(Json& bubble, std::string_view suffix) {
    bubble.set("stateKey", fmt::format("{}{}", json_first_string(bubble, {"stateKey", "state_key"}), suffix));
}

void note_ally_change(Json& evidence, const TopStatusEvidence& frame, const Json& participation) {
    // topDecision is preferred when it is present. A decision that isn't an object is replaced by
    // a minimal one, so that the verdict and the missing gate have a place to go.
    Json& decision = evidence.member(evidence.contains("topDecision") ? "topDecision" : "roleDecision");
    if (!decision.is_object())
        decision = Json::object({{"action", "resource_support"},
                                 {"role", match_role_label(frame.role)},
                                 {"passedGates", Json::array({"actual_resource_window"})},
                                 {"missingGates", Json::array()},
                                 {"blockedGates", Json::array()},
                                 {"evidenceRefs", frame.sources}});
    decision.set("verdict", "prepare");
    decision.member("missingGates").push("dependent_ally_state_changed");
    decision.set("allyParticipation", participation);
}

}

Json refine_jungle_gank_status(Json status, const TopStatusEvidence* frame, const Json& visual_evidence,
                               std::uint64_t now_ms) {
    // Covers the null status as well: without a current frame there is no vision check, and null
    // is given back.
    if (!frame || !is_current(*frame, visual_evidence, now_ms)) return status;
    if (status.is_null()) {
        if (!vision_check_is_due(*frame)) return {};
        // An empty status is passed in, as there is nothing to replace. The copy depends on
        // whether an ally who is ready stands near.
        return evaluate_jungle_immediate(
            {}, *frame,
            {.state_key = "vision_check",
             .copy_id = frame->any_ready_near_ally ? "jungle_optional_vision_check.covered"
                                                   : "jungle_optional_vision_check.uncovered",
             .lane = frame->self_lane_region,
             .trigger = "stable_near_forward_dark_zone"});
    }
    const Json& bubble = status_bubble_of(status);
    const std::string_view lane = is_urgent(bubble) ? std::string_view() : count_dependent_lane(bubble);
    // An urgent status gets an empty lane and leaves here, as does a gank that reaches its
    // threshold without the bonus. For the others, the minions' health in the same frame has to
    // confirm the count, or the gank becomes a wait for the wave.
    if (lane.empty() || wave_hp_mass_confirms(visual_evidence, lane, frame->source_frame_id, now_ms)) return status;
    return evaluate_jungle_immediate(status, *frame,
                                     {.state_key = "wave_wait",
                                      .copy_id = "gank_window_pending.{lane}.weak_wave",
                                      .lane = lane,
                                      .trigger = "weak_hp_mass_on_count_dependent_gank"});
}

void verify_jungle_self_state(Json& status, const SelfReadiness& readiness) {
    // A null status has no tone and ends here too, so the caller needn't check for one.
    if (std::as_const(status)["statusBubble"]["tone"].as_text() != "go") return;
    const bool has_resource = readiness.resource == Answer::yes;
    const bool is_low = readiness.hp_ratio && *readiness.hp_ratio <= low_own_health;
    // Health must be known, above 0.32 and joined by a ready resource for the call to stand. At
    // exactly 0.32 it counts as low.
    if (readiness.hp_ratio && !is_low && has_resource) return;

    Json& bubble = status.member("statusBubble");
    bubble.set("tone", "prepare");
    // Label 1 is reached only when the resource is ready and the health unknown, since known good
    // health has already returned. Low health or a resource that isn't ready gives label 0.
    apply_status_copy(bubble, lookup_status_label("{state_key}.self_state_verify", has_resource && !is_low ? 1 : 0),
                      {.role = "JUNGLE"});
    add_state_suffix(bubble, "_self_state_verify");
    bubble.member("evidence")
        .set("selfReadiness",
             Json::object({{"health", readiness.hp_ratio}, {"resourceReady", has_resource}, {"permission", false}}));
}

void recheck_dependent_ally(Json& status, const TopStatusEvidence& frame, const Json& participation) {
    Json* bubble = changeable_status_bubble(status);
    if (!bubble) return;
    Json& evidence = bubble->member("evidence");
    // Recorded before the tone is looked at, so a status that isn't changed carries the
    // participation as well.
    evidence.set("allyParticipation", participation);
    const std::string state(status_state_key(status));
    // Rescues and counters go on even when an ally is hurt or leaving.
    if (std::as_const(*bubble)["tone"].as_text() != "go" || state.contains("rescue") || state.contains("counter"))
        return;

    const Json& decision = role_decision_of(evidence);
    const std::string action(decision["action"].as_text().value_or(""));
    const std::string key(decision["candidateAction"].as_text().value_or(action));
    if (is_push_opportunity_key(key)) return;
    const Dependency dependency = dependency_of(key, action, frame.role);
    // Dependence on an ally is weighed only in a quiet situation: no threat close by, no superior
    // number of enemies, and a ready ally near. Otherwise only a status about an objective's
    // resource goes on, and for that one any ally matters.
    const bool allies_count = !frame.local_threat && !frame.outnumbered_near_allies && frame.any_ready_near_ally;
    const bool depends = dependency.exists && allies_count;
    if (!depends && !state.starts_with("objective_resource")) return;
    const MatchRole role = depends ? dependency.role : MatchRole::unknown;

    const auto members = participation["members"].items();
    const auto changed =
        std::ranges::find_if(members, [&](const Json& member) { return ally_needs_recheck(member, frame, role); });
    // A short trade goes ahead when another fit ally is near; other actions are held back even
    // then.
    if (changed == members.end() || (action == "short_trade" && nearby_other_ally_observed(frame, *changed))) return;
    const bool was_hit = (*changed)["recentDamage"].as_bool() == true;
    bubble->set("tone", "prepare");
    // The doubled braces keep {state_key} as it is through fmt, giving for example
    // "{state_key}.ally_recheck.damage.adc_dependency". When the ally was both hit and separating,
    // the damage is named.
    apply_status_copy(*bubble,
                      fmt::format("{{state_key}}.ally_recheck.{}.{}", was_hit ? "damage" : "separating",
                                  role == MatchRole::adc ? "adc_dependency" : "other_dependency"),
                      {.role = match_role_label(frame.role)});
    add_state_suffix(*bubble, "_ally_recheck");
    note_ally_change(bubble->member("evidence"), frame, participation);
}

}
