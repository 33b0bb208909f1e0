#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// The player's match list, and one match with everybody who played it.
void add_local_matches_commands(CommandRegistry& registry);

}
