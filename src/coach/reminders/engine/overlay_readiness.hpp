#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::coach {

// The main overlay's page can show notices from here until its window is closed.
void mark_overlay_main_ready(const bridge::ServiceContext& context);

}
