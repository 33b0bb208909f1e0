#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// The one file that tells support what went wrong: saved where the player wants it, or given to a page that sends it
void add_support_commands(CommandRegistry& registry);

}
