#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

// Events that no one but the coach sees, such as a kill in exchange for a monster. Tasks give points for them.
namespace tarnivel::coach {

void set_soft_event_points(Json& event, std::string_view label, std::int64_t points);

// The trade was counted because it happened within this time.
void mark_resource_trade_attribution(Json& event, double window_seconds);

}
