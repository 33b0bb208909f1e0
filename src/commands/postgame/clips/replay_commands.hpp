#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// A finished match is downloaded by the League client, watched in the game, or filmed scene by scene.
void add_replay_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
