#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What the companion may see of the user's screen: his windows and displays, the main screen, and one window beside it.
void add_screen_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
