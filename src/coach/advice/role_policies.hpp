#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/roles.hpp"

// What concerns which role
namespace tarnivel::coach {

// Who has a lane of his own, and so an early level to make use of
bool is_lane_role(MatchRole role);
// Whether the role prepares for this objective, "dragon:420" for the dragon that appears after 420 seconds
bool objective_trigger_relevant(MatchRole role, std::string_view objective);

// What the role has to watch when the match turns: {scope, focus, ahead_gate, behind_repair}
Json turning_point_role_policy(MatchRole role, std::string_view phase);

}
