#include "coach/lanes/lane_opportunity.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void mark_player_dead(LaneOpportunityState& state) {
    state.respawn_pending = true;
    state.own_position.reset();
    state.fountain_start.reset();
}

void clear_lane_return_state(LaneOpportunityState& state) { state.timers_display = {}; }

std::vector<Json> run_lane_return_runtime(LaneOpportunityState&, const TickView&, const Json&, std::string_view) {
    return missing<"lanes: opponents' return", std::vector<Json>>();
}

Json lane_return_display(const LaneOpportunityState&, std::uint64_t) {
    return missing<"lanes: opponents' return timers", Json>();
}

LaneOpportunity evaluate_lane_opportunity(LaneOpportunityState&, const RoleView&, std::string_view) {
    return missing<"lanes: chances in the player's lane", LaneOpportunity>();
}

}
