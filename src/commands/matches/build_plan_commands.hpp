#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// In champion select: the recommended runes, items and summoner spells, written into the League client.
void add_build_plan_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
