#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::app {

// Lets the areas tell support about themselves.
void connect_diagnostic_sources(const bridge::ServiceContext& context);

}
