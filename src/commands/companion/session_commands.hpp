#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What pages and the companion's workers tell its record of their conversation, and what they learn from it.
void add_session_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
