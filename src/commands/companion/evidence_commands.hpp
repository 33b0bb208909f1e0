#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// Tells the companion what the program sees of the running game.
void add_evidence_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
