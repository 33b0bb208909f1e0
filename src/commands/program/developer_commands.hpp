#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// Tools that pages have in a developer's build alone. Here they say so.
void add_developer_commands(CommandRegistry& registry);

}
