#pragma once
#include <optional>
#include <string>
#include <vector>
#include "coach/lanes/status_evidence.hpp"

// Chances that an opponent's absence opens in the player's lane, and the opponents' return.
namespace tarnivel::coach {

struct LaneOpportunityState {
    struct Seen {
        double x = 0, y = 0;
        std::uint64_t observed_at_ms = 0;
    };
    std::optional<Seen> own_position;
    std::optional<double> fountain_start;  // game time at which the player was last seen dead
    Json timers_display;                   // the latest return timers; null when there are none
    bool respawn_pending = false;
};

// The player is dead: where he was says nothing any more.
void mark_player_dead(LaneOpportunityState& state);
void clear_lane_return_state(LaneOpportunityState& state);

// The opponents whose return has just become due, as "lane_return_decision_v1"
std::vector<Json> run_lane_return_runtime(LaneOpportunityState& state, const TickView& tick,
                                          const Json& enemy_lane_assignments, std::string_view lane_key);
// "coach_lane_return_timers_v1"; null when nothing has been followed
Json lane_return_display(const LaneOpportunityState& state, std::uint64_t now_ms);

// The same for one match; without timers for it, a document that says so
Json lane_return_timers(const LaneOpportunityState& state, std::string_view game_key, std::uint64_t now_ms,
                        bool has_timers);
// Whether a return that was announced before may still be spoken
bool lane_return_event(const LaneOpportunityState& state, const Json& decision, std::uint64_t now_ms);

struct LaneOpportunityDecision {
    std::string status_key;
    std::string action;
};
struct LaneOpportunity {
    Json evidence;                                    // null when there is nothing to say
    std::optional<LaneOpportunityDecision> decision;  // none when there is only evidence
};
LaneOpportunity evaluate_lane_opportunity(LaneOpportunityState& state, const RoleView& view, std::string_view lane_key);

}
