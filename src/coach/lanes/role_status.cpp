#include "coach/lanes/role_status.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json evaluate_lane_trade(std::string_view, const Json&) { return missing<"lanes: short trades", Json>(); }

Json evaluate_top_status(TopStatusState&, const RoleView&, const LaneOpportunity&, const Json&) {
    return missing<"lanes: top lane status", Json>();
}

Json evaluate_bot_levels_status(LanesState&, const RoleView&, const LaneOpportunity&, const Json&) {
    return missing<"lanes: status of the other lanes", Json>();
}

Json decide_lane_role_status(std::string_view, const LaneOpportunityDecision&, double) {
    return missing<"lanes: status of a lane's chances", Json>();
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
