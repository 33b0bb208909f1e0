#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// Keeps what the companion remembers of its players.
void add_memory_commands(CommandRegistry& registry);

}
