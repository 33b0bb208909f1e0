#pragma once
#include "coach/lanes/role_status.hpp"

// The status of a lane role for this tick: from its evaluator, else a hint that shopping pays.
namespace tarnivel::coach {

// Null when there is nothing to say.
Json dispatch_role_status(LanesState& state, const RoleView& view, std::string_view lane_key);

Json build_supply_check_status(const TickView& tick);

}
