#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What the companion's small windows ask the main one to do with the screen, and the window in which a screen is
// chosen.
void add_screen_control_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                                 std::function<Result<>()> restore_main_window);

}
