#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// Scenes of a recorded match as one video among the player's own, made while the page shows how far it is.
void add_montage_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
