/*
 * Puts a small optional reaction of the jungler in place of the bubble that a status already
 * carries. evaluate_jungle_immediate notes what was chosen before, keeps the old evidence and adds
 * the reaction's decision to it. It then writes a new bubble and coach note over a copy of the
 * status, and the wording is composed last. The reaction is marked throughout as not counting for
 * task progress.
 */
#include "coach/jungle/jungle_immediate.hpp"
#include "base/core/spellings.hpp"
#include "coach/context/status_copy.hpp"
#include "coach/jungle/gank_status_json.hpp"

namespace tarnivel::coach {

namespace {

// Used only when there is no status object to build on. Otherwise the base status keeps its own
// members, speech settings included.
Json lasting_members() {
    const Json silence = Json::object({{"enabled", false}});
    return Json::object({{"trigger", "jungle_status"},
                         {"bubbleVariant", "status_signal"},
                         {"displayMode", "status_only"},
                         {"primaryTip", ""},
                         {"secondaryTip", ""},
                         {"riskTip", ""},
                         {"show", true},
                         {"shouldDisplay", true},
                         {"priority", 1},
                         {"guidanceSource", "local_algorithm"},
                         {"generationMode", "local_runtime_status"},
                         {"speech", silence},
                         {"tts", silence}});
}

// The reaction's trigger is the one gate passed, and nothing is listed as missing or blocked.
// chosen_before goes into the trace, so a reader can still see which status the reaction replaced.
Json role_decision(const TopStatusEvidence& frame, const JungleImmediate& reaction, const Json& chosen_before) {
    return Json::object(
        {{"schemaVersion", "role_status_decision_v1"},
         {"role", "JUNGLE"},
         {"action", reaction.state_key},
         {"targetLane", text_or_null(reaction.lane)},
         {"targetChampion", frame.opponent ? text_or_null(frame.opponent->champion_key) : Json()},
         {"verdict", "prepare"},
         {"passedGates", Json::array({reaction.trigger})},
         {"missingGates", Json::array()},
         {"blockedGates", Json::array()},
         {"evidenceRefs", Json::array({"hp_visual:" + frame.source_frame_id, reaction.trigger})},
         {"sourceFrameId", frame.source_frame_id},
         {"observedAtMs", frame.observed_at_ms},
         {"freshForMs", frame.fresh_for_ms},
         {"gameTime", frame.game_time},
         {"opponentChange", nullptr},
         {"taskProgressEligible", false},
         {"decisionTrace", Json::object({{"originalSelected", chosen_before},
                                         {"policy", "optional_observation_after_primary_arbitration"}})}});
}

std::string state_key_of(const JungleImmediate& reaction) {
    // A wait for the wave shares the state key of a pending gank: for top it is
    // gank_window_pending_top, the form from which lane_of in the call reading cuts the lane.
    // Other reactions get a key of their own, without a lane.
    if (reaction.state_key != "wave_wait") return fmt::format("jungle_optional_{}", reaction.state_key);
    return fmt::format("gank_window_pending_{}", reaction.lane.empty() ? "unknown" : reaction.lane);
}

}

Json evaluate_jungle_immediate(const Json& base_status, const TopStatusEvidence& frame,
                               const JungleImmediate& reaction) {
    // Refers into base_status, which stays unchanged; the changes below are made to copies, so the
    // old bubble can be read all the way through.
    const Json& before = status_bubble_of(base_status);
    // Just the key, tone and label are kept, and null tells that there was no bubble at all.
    const Json chosen_before =
        before.is_null()
            ? Json()
            : Json::object({{"stateKey", before["stateKey"]}, {"tone", before["tone"]}, {"label", before["label"]}});
    const Json decision = role_decision(frame, reaction, chosen_before);
    // Starts from the old evidence, so its other members stay readable beside the new bubble. An
    // old roleDecision or jungleImmediate is replaced.
    Json evidence = before["evidence"].is_object() ? before["evidence"] : Json::object();
    evidence.set("roleDecision", decision);
    evidence.set("jungleImmediate", Json::object({{"reason", reaction.trigger},
                                                  {"originalSelected", chosen_before},
                                                  {"taskProgressEligible", false}}));

    // Built anew and not from the old bubble, so no earlier label or tone is left; the evidence
    // alone is carried over.
    Json bubble = Json::object({{"schemaVersion", "tarnivel_status_bubble_v1"},
                                {"source", jungle_status_source},
                                {"tone", "prepare"},
                                {"gameTime", frame.game_time},
                                {"evidence", std::move(evidence)}});
    set_both(bubble, "stateKey", "state_key", state_key_of(reaction));

    Json status = base_status.is_object() ? base_status : lasting_members();
    set_both(status, "statusBubble", "status_bubble", bubble);
    set_both(status, "statusTone", "status_tone", "prepare");
    set_both(status, "coachNote", "coach_note",
             Json::object({{"role", "JUNGLE"},
                           {"trigger", "jungle_status"},
                           {"gameTime", frame.game_time},
                           {"displayed", false},
                           {"evidence", Json::object({{"roleDecision", decision}})},
                           {"taskProgressEligible", false}}));
    // State, lane and trigger together make the key, so a change in one of them gives another key.
    // A wave_wait without a lane starts with status:jungle:optional:wave_wait:none.
    status.set("priorityKey", fmt::format("status:jungle:optional:{}:{}:{}", reaction.state_key,
                                          reaction.lane.empty() ? "none" : reaction.lane, reaction.trigger));
    status.set("displayDurationMs", 3000);
    status.set("gameTime", frame.game_time);
    // Has to come last: the status is moved away here, and the wording for copy_id is composed on
    // the finished status with the new bubble in it.
    return compose_status_bubble_copy(std::move(status), reaction.copy_id, {.role = "JUNGLE", .lane = reaction.lane});
}

}
