#pragma once
#include <string_view>
#include "base/core/result.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::bridge {

// Follows the client's and the game's windows.
Result<> init_tracker_bridge(const ServiceContext& context);

// The windows to follow in this gameflow phase; fine when nothing is followed.
Result<> retarget_tracker(std::string_view phase);

// The game's process that was last watched has ended.
bool game_process_exit_observed();

}
