#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/lanes/lane_opportunity_state.hpp"

// Tells when dead opponents are back: a laner of his own lane, in time to be warned; a jungler of all lanes, on the
// screen alone.
namespace tarnivel::coach {

// Once a tick. The returns that have just become due, as "lane_return_decision_v1"; the match key tells matches, roles
// and champions apart.
std::vector<Json> run_lane_return_runtime(LaneOpportunityState& state, const TickView& tick,
                                          std::string_view match_key);
void clear_lane_return_state(LaneOpportunityState& state);

// Whether a return that was announced before may still be spoken
bool lane_return_event(const LaneOpportunityState& state, const Json& decision, std::uint64_t now_ms);

// "coach_lane_return_timers_v1"; without timers for this match a document that says so
Json lane_return_timers(const LaneOpportunityState& state, std::string_view game_key, std::uint64_t now_ms,
                        bool has_timers);

}
