#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// What players of a high rank build on a champion, from the backend.
void add_ranked_build_commands(CommandRegistry& registry);

}
