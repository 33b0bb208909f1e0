#pragma once
#include <cstdint>
#include <string_view>
#include "base/game/roles.hpp"
#include "coach/context/status_bubble.hpp"

// When the plan for the match no longer holds, the next one to three minutes are planned anew. A status may say so, or
// what the plan expected differs from what the game shows (coach/advice/expected_power.hpp).
namespace tarnivel::coach {

// For the player and for the backend. Directions are "weak_plan_now_ahead", "strong_plan_now_behind",
// "economy_swing_to_ahead", "economy_swing_to_behind" and "rule_forced_plan_b".
std::string_view plan_change_target_title(MatchRole role, std::string_view direction);
std::string_view plan_change_role_adjustment(MatchRole role, std::string_view direction);

// Whether the status asks for another plan: only a fresh one does, and not for each change of the situation. A support,
// whose situation changes more often, is asked for more.
bool strategic_replan_allowed(const StatusLightEntry& status, std::uint64_t now_ms);
bool major_plan_change_allowed(const StatusLightEntry& status);

// "status_rule_fallback"
Json build_rule_forced_plan_deviation(MatchRole role, const StatusLightEntry& status);

}
