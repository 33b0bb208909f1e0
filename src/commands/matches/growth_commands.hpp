#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// Where ganks catch the player
void add_growth_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
