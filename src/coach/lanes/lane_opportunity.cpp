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

Json lane_return_timers(const LaneOpportunityState& state, std::string_view game_key, std::uint64_t now_ms,
                        bool has_timers) {
    Json timers = lane_return_display(state, now_ms);
    if (has_timers && timers["gameId"].as_text() == game_key) return timers;
    return Json::object({{"schemaVersion", "coach_lane_return_timers_v1"},
                         {"gameId", game_key},
                         {"available", false},
                         {"observedAtMs", now_ms},
                         {"timers", Json::array()}});
}

bool lane_return_event(const LaneOpportunityState&, const Json&, std::uint64_t) {
    return missing<"lanes: opponents' return", bool>();
}

LaneOpportunity evaluate_lane_opportunity(LaneOpportunityState&, const RoleView&, std::string_view) {
    return missing<"lanes: chances in the player's lane", LaneOpportunity>();
}

}
