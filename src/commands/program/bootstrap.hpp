#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// All that a page needs to draw its first picture, in one answer
void add_bootstrap_command(CommandRegistry& registry);

}
