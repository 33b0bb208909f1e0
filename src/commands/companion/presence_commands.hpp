#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

void add_presence_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
