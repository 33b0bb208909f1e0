#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// Pages that show the players of a lobby, champion select or match.
void add_player_inspector_commands(CommandRegistry& registry);

}
