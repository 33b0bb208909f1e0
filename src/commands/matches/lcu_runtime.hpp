#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// How the program is connected to the League client, and which one when several run.
void add_lcu_runtime_commands(CommandRegistry& registry);

}
