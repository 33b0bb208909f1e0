#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "commands/program/window.hpp"

namespace tarnivel::commands {

// The commands by which the main page moves, scales and closes its window, and opens links.
void add_window_commands(CommandRegistry& registry, MainWindowControl& control, MainWindowScale& scale);

}
