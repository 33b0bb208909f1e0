#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// Newer versions of the program: whether there is one, and when it comes. And a start with other rights.
void add_update_commands(CommandRegistry& registry);

}
