#pragma once
#include <functional>
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What the pages do with the windows of a draft: the main overlay and the panels that stand alone.
void add_pregame_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                          std::function<Result<>()> show_main_window);

}
