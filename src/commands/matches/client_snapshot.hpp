#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What the League client and the coach are doing at this moment, in one document.
void add_client_snapshot_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
