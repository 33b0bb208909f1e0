#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// By which the main overlay's page and the settings ask for the place of its window, and change it.
void add_main_overlay_bounds_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
