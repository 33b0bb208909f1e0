#pragma once
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Whose minions push ("ally" or "enemy") by what the minimap has shown of a lane's players and minions over the last
// seconds. The contact is where the minions meet on the screen.
std::optional<std::string_view> lane_trace_push(const Json& trace, std::string_view lane,
                                                std::optional<double> contact);

}
