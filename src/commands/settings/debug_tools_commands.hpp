#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// The testers' tools. Whoever isn't one reads them as off and changes nothing.
void add_debug_tools_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
