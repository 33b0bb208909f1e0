#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What recording does now, what recordings take on the disk, and what the player should know about them.
void add_recording_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
