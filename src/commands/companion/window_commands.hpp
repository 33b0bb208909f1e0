#pragma once
#include <functional>
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// The companion's figure on the desktop: whether it is there, where, how large, and where it takes the mouse.
void add_companion_window_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                                   std::function<Result<>()> show_main_window);

}
