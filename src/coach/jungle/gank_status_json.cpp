/*
 * Turns the outcome of a jungler's status tick into JSON: a record of the lane window, and the
 * full status with its bubble, evidence, wording and note. The status builder takes its two
 * bundles by value; the larger pieces are moved out of them into the evidence, the evidence goes
 * into the bubble and the bubble into the status. Tone, urgency and priority come ready from the
 * caller. Nothing is kept between calls.
 */
#include "coach/jungle/gank_status_json.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"

namespace tarnivel::coach {

namespace {

// An unknown progress becomes null, so it can't be mistaken for a progress of 0.
Json progress_json(std::optional<double> progress) { return progress ? Json(to_thousandths(*progress)) : Json(); }

// The ally alert is tested first and wins over the kind: an ally_pressing_countergank_window with
// an alert still gets the rescue policy. Any other kind falls to the yellow policy, so a new kind
// needs its own branch here if its conditions differ.
std::string_view policy_of(const LaneWindowRecord& window) {
    return window.ally_alert ? "low_hp_rescue_requires_enemy_over_river_strong_nearby_and_live_ally_health"
           : window.kind == "ally_pressing_countergank_window"
               ? "countergank_requires_ally_over_river_enemy_tracking_and_self_nearby"
               : "yellow_requires_enemy_over_river_held_5s_and_self_nearby_half";
}

// Empties the Json members it moves from: rescue_window, resource_decision, suppressed,
// previous_status and gank_window of the grounds, and objective_lanes of the parts. Whatever else
// needs those has to read them before this call.
Json evidence_json(JungleStatusGrounds& grounds, JungleStatusParts& parts) {
    Json evidence = in_both_spellings({{"lowHpRescueWindow", std::move(grounds.rescue_window)},
                                       {"junglePlanLaneBias", jungle_plan_lane_bias_json(parts.plan)},
                                       {"resourceDecision", std::move(grounds.resource_decision)},
                                       {"selectedCandidateType", grounds.candidate_type},
                                       {"suppressedCandidates", std::move(grounds.suppressed)},
                                       {"verificationOutcome", text_or_null(grounds.verification_outcome)},
                                       {"previousStatus", std::move(grounds.previous_status)}});
    evidence.set("healthPct", parts.own_health);
    evidence.set("topLane", lane_gank_evidence_json(parts.lanes.top));
    evidence.set("midLane", lane_gank_evidence_json(parts.lanes.mid));
    evidence.set("botLane", lane_gank_evidence_json(parts.lanes.bot));
    evidence.set("jungleGankWindow", std::move(grounds.gank_window));
    evidence.set("pendingOnlyVetoesLeft", parts.pending_only_vetoes_left);
    // An empty key means that no great monster is near; the whole entry is null then, not an
    // object with blank texts.
    evidence.set("objectiveWindow", grounds.objective_key.empty() ? Json()
                                                                  : Json::object({{"key", grounds.objective_key},
                                                                                  {"label", grounds.objective_label}}));
    evidence.set("objectiveLanes", std::move(parts.objective_lanes));
    // The policy entries from here on are fixed texts, the same for a lane and for a monster. The
    // policy that depends on the window is inside jungleGankWindow.
    evidence.set("evidencePolicy", "status_color_only_not_live_action");
    evidence.set("laneCountPolicy", "camera_matched_minion_count_is_strong_lane_priority_evidence");
    evidence.set("mapPositionPolicy",
                 "gank_yellow_requires_enemy_over_river_held_and_self_nearby; "
                 "objective_green_uses_ally_laner_pressure");
    evidence.set("teammateStatePolicy",
                 "low_health_or_low_resource_is_gank_risk_modifier_not_hard_block; "
                 "dead_or_home_blocks; opening_lane_candidate_matrix_biases_thresholds");
    evidence.set("cameraLanePolicy", "minimap_camera_box_camera_view_required_no_minion_count_inference");
    evidence.set("doesNotClaim", Json::array({"confirmed_gank_target", "enemy_flash_down", "exact_wave_state",
                                              "reliable_enemy_health", "enemy_jungle_exact_position"}));
    return evidence;
}

}

Json jungle_gank_window_json(const LaneWindowRecord& window) {
    const auto& alert = window.ally_alert;
    // windowId joins the lane with the time the window was first seen, so it stays the same while
    // the window ages: top first seen at 81200 gives top:81200 whatever durationMs says. An alert
    // replaces the kind in windowType, in step with policy_of.
    Json record = Json::object({{"lane", window.lane},
                                {"windowId", fmt::format("{}:{}", window.lane, window.first_seen_at_ms)},
                                {"durationMs", window.age_ms},
                                {"enemyProgress", progress_json(window.enemy_progress)},
                                {"allyProgress", progress_json(window.ally_progress)},
                                {"enemyChampion", text_or_null(window.enemy_champion)},
                                {"selfPositionSource", window.source},
                                {"strongProximitySource", window.strong_proximity_source},
                                {"windowType", alert ? "low_hp_rescue_window" : window.kind},
                                {"cameraMatchesTarget", window.camera_on_lane},
                                {"verifiedRecently", window.camera_recently_on_lane},
                                {"score", to_hundredths(window.score)},
                                {"policy", policy_of(window)}});
    // The key is written without an alert too, with null as its value.
    set_both(record, "lowHpRescueWindow", "low_hp_rescue_window",
             alert ? low_hp_rescue_window_json(*alert, window.strong_proximity_source) : Json());
    return record;
}

Json build_jungle_status_payload(JungleStatusGrounds grounds, JungleStatusParts parts) {
    // Refers to the caller's candidate through parts.selected, so the moves out of parts below
    // don't touch it.
    const GankCandidate& chosen = parts.selected.status;
    Json bubble = in_both_spellings({{"schemaVersion", "tarnivel_status_bubble_v1"},
                                     {"stateKey", grounds.state_key},
                                     {"gameTime", grounds.game_time}});
    bubble.set("tone", chosen.tone);
    bubble.set("source", jungle_status_source);
    // Has to come before coach_note is moved and the bubble is handed over; game_time, phase and
    // priority_key are left intact for the lines below.
    bubble.set("evidence", evidence_json(grounds, parts));
    fill_status_copy(parts.copy, bubble);

    const Json silence = Json::object({{"enabled", false}});
    Json status = in_both_spellings({{"bubbleVariant", "status_signal"},
                                     {"displayMode", "status_only"},
                                     {"statusTone", chosen.tone},
                                     {"statusBubble", std::move(bubble)},
                                     {"coachNote", std::move(parts.coach_note)},
                                     {"gameTime", grounds.game_time},
                                     {"mainlinePhase", grounds.phase}});
    for (const char* tip : {"primaryTip", "riskTip", "secondaryTip"}) status.set(tip, "");
    for (const char* title : {"title", "triggerLabel"}) status.set(title, "状态灯");
    for (const char* source : {"guidanceSource", "guidanceSourceRaw"}) status.set(source, "runtime_status_rule");
    for (const char* output : {"speech", "tts"}) status.set(output, silence);
    for (const char* shown : {"show", "shouldDisplay"}) status.set(shown, true);
    status.set("trigger", "jungle_status");
    status.set("generationMode", "local_runtime_status");
    status.set("urgency", chosen.urgency);
    status.set("priority", chosen.priority);
    status.set("priorityKey", grounds.priority_key);
    status.set("displayDurationMs", parts.selected.hold_ms);
    return status;
}

}
