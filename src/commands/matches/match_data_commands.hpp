#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// The match database from outside: how much is in it, its clean-up, and all that it holds of one match.
void add_match_data_commands(CommandRegistry& registry);

}
