#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// The companion's replies: what the service sends of them, and what pages tell of showing and playing them.
void add_reply_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
