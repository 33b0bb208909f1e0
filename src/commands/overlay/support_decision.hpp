#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What a support thinks of the decision that he is advised on
void add_support_decision_command(CommandRegistry& registry, const bridge::ServiceContext& context);

}
