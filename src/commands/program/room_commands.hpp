#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// What the player shares with his phone and his friends
void add_room_commands(CommandRegistry& registry);

}
