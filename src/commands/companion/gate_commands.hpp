#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What keeps the companion from answering and listening, as pages report it and the user wants it.
void add_gate_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
