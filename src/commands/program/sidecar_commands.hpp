#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// How well the program sees the match, and a new start of what sees it
void add_sidecar_commands(CommandRegistry& registry);

}
