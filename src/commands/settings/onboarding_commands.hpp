#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// Which tips the player has seen
void add_onboarding_commands(CommandRegistry& registry);

}
