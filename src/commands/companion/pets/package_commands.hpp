#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// The companion's looks, as the player installs, chooses and removes them.
void add_pet_package_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
