#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What the companion's pages ask for the panels around its figure.
void add_panel_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
