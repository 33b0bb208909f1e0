#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What the page with the Mayhem augments tells: that it has drawn them, and what the player chose when he was asked.
void add_mayhem_report_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
