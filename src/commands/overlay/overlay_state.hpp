#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What overlay pages read of the shared state, and whether the mouse shall pass through the main overlay.
void add_overlay_state_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
