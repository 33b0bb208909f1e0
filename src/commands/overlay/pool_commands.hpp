#pragma once
#include <functional>
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// The champions that the player is ready to play: how pages show and change them, and what the backend thinks of them.
void add_pool_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                       std::function<Result<>()> show_main_window);

}
