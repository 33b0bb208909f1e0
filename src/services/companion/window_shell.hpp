#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::companion {

// Opens the companion's window by itself after a start, when the user wants that.
void open_companion_at_startup(const bridge::ServiceContext& context);

}
