#pragma once
#include "base/core/result.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::bridge {

// Follows the client's and the game's windows.
Result<> init_tracker_bridge(const ServiceContext& context);

}
