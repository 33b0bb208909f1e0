#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// Where the League client is installed: what the player has set, what can be found, and the game's window.
void add_client_install_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
