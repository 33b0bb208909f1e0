#pragma once
#include "coach/lanes/lane_opportunity.hpp"

// How each lane role's situation is judged. All give the status as a document, or null when there is nothing to say.
namespace tarnivel::coach {

// What the evaluators remember from tick to tick
struct TopStatusState {};
struct BotLevelsState {};
struct LanesState {
    LaneOpportunityState opportunity;
    TopStatusState top;
    BotLevelsState bot_levels;
};

Json evaluate_top_status(TopStatusState& state, const RoleView& view, const LaneOpportunity& opportunity,
                         const Json& lane_trade);
// For the other lanes
Json evaluate_bot_levels_status(LanesState& state, const RoleView& view, const LaneOpportunity& opportunity,
                                const Json& lane_trade);
// The status of a chance alone
Json decide_lane_role_status(std::string_view role, const LaneOpportunity& opportunity, double game_time);

// The observation that a status about levels in the bottom lane rests on: {key, observedAtMs, freshForMs}; else null.
const Json& bot_levels_record(const Json& status);

}
