#pragma once
#include "base/core/result.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::overlays {

// The window over the minimap, which testers show and hide by hand.
Result<> show_minimap_overlay(const bridge::ServiceContext& context, bool shown);

}
