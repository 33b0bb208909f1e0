#include "coach/lanes/role_status.hpp"
#include "base/core/missing.hpp"
#include "base/core/text.hpp"
#include "coach/context/status_copy.hpp"

namespace tarnivel::coach {

namespace {

std::string listed(const std::vector<std::string_view>& gates) {
    std::string list;
    for (std::string_view gate : gates) list += fmt::format("{}\"{}\"", list.empty() ? "" : ", ", gate);
    return "[" + list + "]";
}

}

Json evaluate_top_status(TopStatusState&, const RoleView&, const LaneOpportunity&, const Json&) {
    return missing<"lanes: top lane status", Json>();
}

Json evaluate_bot_levels_status(LanesState&, const RoleView& view, const LaneOpportunity& opportunity, const Json&) {
    missing<"lanes: status of the other lanes">();
    return decide_lane_role_status(view.tick.role, opportunity, view.tick.game_time);
}

Json decide_lane_role_status(std::string_view role, const LaneOpportunity& opportunity, double game_time) {
    if (!opportunity.decision) return {};
    const LaneOpportunityDecision& decision = *opportunity.decision;
    const std::string role_key = ascii_lower(role), source = "native_" + role_key + "_status";
    const std::string state_key =
        fmt::format("{}_{}_{}_{}", role_key, decision.action, decision.verdict, decision.lane);
    const Json gates = decision.gates.missing;
    const bool is_top = role == "TOP";
    const Json record =
        Json::object({{"schemaVersion", is_top ? "top_status_decision_v1" : "role_status_decision_v1"},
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
    const Json evidence = Json::object({{is_top ? "topDecision" : "roleDecision", record}});
    const Json silence = Json::object({{"enabled", false}});
    Json status =
        Json::object({{"trigger", "status_signal"},
                      {"bubbleVariant", "status_signal"},
                      {"displayMode", "status_only"},
                      {"statusBubble", Json::object({{"schemaVersion", "tarnivel_status_bubble_v1"},
                                                     {"source", source},
                                                     {"tone", decision.verdict},
                                                     {"stateKey", state_key},
                                                     {"gameTime", game_time},
                                                     {"evidence", evidence}})},
                      {"statusTone", decision.verdict},
                      {"priority", decision.priority},
                      {"priorityKey", fmt::format("status:{}:{}:{}", role, state_key, listed(decision.gates.missing))},
                      {"gameTime", game_time},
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
                      {"coachNote", Json::object({{"role", role},
                                                  {"trigger", "status_signal"},
                                                  {"gameTime", game_time},
                                                  {"displayed", false},
                                                  {"evidence", evidence},
                                                  {"taskProgressEligible", false}})}});
    return compose_status_bubble_copy(std::move(status), decision.status_key,
                                      {.role = role, .lane = decision.lane, .action = decision.action});
}

const Json& bot_levels_record(const Json& status) {
    const Json& levels = status["statusBubble"]["evidence"]["roleDecision"]["botLevels"];
    const Json& observation = levels["publicationObservation"];
    static const Json none;
    return levels["schemaVersion"].as_text() == "bot_levels_a_v1" && levels["selectedKind"].is_text() &&
                   observation["key"].is_text() && observation["observedAtMs"].as_u64() &&
                   observation["freshForMs"].as_u64()
               ? observation
               : none;
}

}
