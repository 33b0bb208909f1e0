#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Some answers about great monsters are allowed only once recorded matches have shown that they are right: each has a
// gate in resources/game/objective_gates.json: "take_estimated", "uncertain_take", "lead_gank" and "contest_estimated".
// A gate of "uncertain_take" is open for single cells, such as "baron:equal:ally".
bool is_objective_gate_open(const Json& gates, std::string_view gate, std::string_view cell = "");
const Json& objective_gates();

// What a team can do first where it can't say yet: "gank_near_lane" or "push_near_lanes"
const Json& objective_lead_action(std::string_view id);

}
