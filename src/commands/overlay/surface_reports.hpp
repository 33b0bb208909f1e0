#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// By which the main overlay's page tells what lies where on it.
void add_surface_report_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
