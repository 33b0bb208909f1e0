/*
 * Writes a decision down as JSON and wraps it in the signal for the player. RoleDecision first
 * settles which lane and champion are meant, decision_record sets these beside the evidence and
 * the gates, and status_signal puts a finished record into both the bubble and the coach's note.
 * What isn't known is written as null instead of being left out, so the keys of a record stay the
 * same.
 */
#include "coach/lanes/status_record.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"

namespace tarnivel::coach {

namespace {

// Turns an empty text into null, so that a reader of the record needn't tell "" from a real name.
Json known(std::string_view text) { return text.empty() ? Json() : Json(text); }

}

// The lane of a winning opportunity goes before the lane that the player stands in. The result is
// a view into text held elsewhere, so it mustn't outlive the evidence and the opportunity that
// this decision refers to.
std::string_view RoleDecision::target_lane() const {
    return is_opportunity() ? opportunity.decision->lane : std::string_view(evidence.self_lane_region);
}

// An opportunity may concern someone other than the opponent nearby, so its own target is taken
// first. With neither an opportunity nor an opponent the view is empty, and becomes null in the
// record.
std::string_view RoleDecision::target_champion() const {
    if (is_opportunity()) return opportunity.decision->target_champion;
    return evidence.opponent ? std::string_view(evidence.opponent->champion_key) : std::string_view();
}

StatusCopyContext RoleDecision::copy_context() const {
    return {.role = match_role_label(evidence.role),
            .lane = target_lane(),
            .objective = evidence.objective_key,
            .action = selected.action};
}

// An opportunity that was found is recorded under laneOpportunity even when another candidate won;
// is_opportunity is stricter and also asks that the winning action be the same. That is why
// opponentHealthBinding can hold a value beside a filled laneOpportunity. The three gate lists are
// copied in the order in which they were asked, and unresolvedRisks is an empty array, not null,
// once all enemies are located.
Json decision_record(const RoleDecision& decision) {
    const RoleStatusCandidate& selected = decision.selected;
    const TopStatusEvidence& evidence = decision.evidence;
    return Json::object(
        {{"role", match_role_label(evidence.role)},
         {"action", selected.action},
         {"candidateAction", selected.candidate_action},
         {"verdict", selected.verdict},
         {"limitingCause", known(selected.limiting_cause)},
         {"subjectChampion", known(evidence.self_champion_key)},
         {"targetLane", known(decision.target_lane())},
         {"targetChampion", known(decision.target_champion())},
         {"objective", known(evidence.objective_key)},
         {"passedGates", selected.gates.passed},
         {"missingGates", selected.gates.missing},
         {"blockedGates", selected.gates.blocked},
         {"opponentHealthBinding", decision.is_opportunity() ? Json() : Json(evidence.opponent_health_source)},
         {"waveHealthAdvantage", answer_json(evidence.wave_hp_mass_ok)},
         {"nearbyVisionDark", answer_json(evidence.forward_dark_zone)},
         {"tradeDistanceReady", answer_json(evidence.opponent_in_reach)},
         {"equipment", evidence.self_item_mechanics},
         {"recentChange", decision.recent_change},
         {"tradeEconomy", decision.balance.lane_economy_record()},
         {"opponentEquipment", evidence.opponent_item_mechanics},
         {"opponentChange", opponent_notice_json(decision.opponent_change)},
         {"laneOpportunity", decision.opportunity.decision ? decision.opportunity.evidence : Json()},
         {"unresolvedRisks",
          evidence.enemies_all_located ? Json::array() : Json::array({"unobserved_enemy_positions"})},
         {"nearbyAllies", evidence.near_ally_count},
         {"inferredNearbyAllies", evidence.estimated_near_ally_count},
         {"evidenceRefs", evidence.sources},
         {"sourceFrameId", known(evidence.source_frame_id)},
         {"observedAtMs", evidence.observed_at_ms},
         {"gameTime", evidence.game_time},
         {"taskProgressEligible", false}});
}

Json status_signal(StatusSignal signal) {
    // For the role "TOP" this gives "native_top_status". The same text serves as the bubble's
    // source and as guidanceSourceRaw.
    const std::string source = "native_" + ascii_lower(signal.role) + "_status";
    // The top lane keeps its record under a key of its own; readers of the other roles look under
    // roleDecision.
    const char* record = signal.role == "TOP" ? "topDecision" : "roleDecision";
    // The record is moved out of the signal here, so signal.decision mustn't be read below. The
    // other fields are untouched and still in use.
    Json evidence = Json::object({{record, std::move(signal.decision)}});
    const Json silence = Json::object({{"enabled", false}});
    // The evidence is needed twice: the bubble copies it and the coach's note, as the last entry,
    // moves it. Entries in braces are evaluated from left to right, so the note has to stay behind
    // the bubble, or the bubble would get an emptied value.
    return Json::object({{"trigger", "status_signal"},
                         {"bubbleVariant", "status_signal"},
                         {"displayMode", "status_only"},
                         {"statusBubble", Json::object({{"schemaVersion", "tarnivel_status_bubble_v1"},
                                                        {"source", source},
                                                        {"tone", signal.verdict},
                                                        {"stateKey", signal.state_key},
                                                        {"gameTime", signal.game_time},
                                                        {"evidence", evidence}})},
                         {"statusTone", signal.verdict},
                         {"priority", signal.priority},
                         {"priorityKey", signal.priority_key},
                         {"gameTime", signal.game_time},
                         {"displayDurationMs", 3000},
                         {"show", true},
                         {"shouldDisplay", true},
                         {"primaryTip", ""},
                         {"riskTip", ""},
                         {"secondaryTip", ""},
                         {"guidanceSource", "local_algorithm"},
                         {"guidanceSourceRaw", source},
                         {"generationMode", "local_algorithm"},
                         {"speech", silence},
                         {"tts", silence},
                         {"coachNote", Json::object({{"role", signal.role},
                                                     {"trigger", "status_signal"},
                                                     {"gameTime", signal.game_time},
                                                     {"displayed", false},
                                                     {"evidence", std::move(evidence)}})}});
}

}
