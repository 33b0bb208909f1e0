#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What the coach explained in a match: pages report what became of it, read it afterwards, and export it with all that
// is known of the match.
void add_teaching_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
