#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The program's own lessons stand on the main overlay: they are given from here until its window is closed.
void mark_overlay_main_ready(const bridge::ServiceContext& context);

}
