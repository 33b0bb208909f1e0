#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::app {

// Lets the areas tell support about themselves.
void connect_diagnostic_sources(const bridge::ServiceContext& context);

// Writes down what they tell, now and then, and that the program is still alive.
void start_checkpoints(const bridge::ServiceContext& context);

}
