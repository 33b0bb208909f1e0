#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What pages ask for about a finished match: its facts, its scenes with their videos, earlier matches to compare with,
// and its review. Need the managed `Reviews`.
void add_review_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
