#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::overlays {

// Decides which overlay windows exist and show, from now to the end of the program.
void start_overlay_windows(const bridge::ServiceContext& context);

}
