#pragma once
#include <cstdint>
#include <string_view>
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/lane_wave_holds.hpp"

// Where a lane's minions are, and who will soon have the lane to himself.
namespace tarnivel::coach {

ConditionAnswer evaluate_lane_wave_condition(const Json& condition, const ConditionContext& context);

// Whether a lane's record is in a state such as "their_turret" or "priority_ally"
Truth lane_wave_state_match(const Json& wave, std::string_view state);
bool is_priority_lane_wave_condition(const Json& condition);

// Measures how long each state of each lane lasts, and writes it into the readings' `laneWaves`. Once for each pass,
// before the rules.
void track_lane_wave_holds(LaneWaveHolds& holds, Json& readings, std::uint64_t now_ms);

}
