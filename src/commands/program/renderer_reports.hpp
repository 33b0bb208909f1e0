#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// What pages tell about themselves: how far the main one has come, and what went wrong.
void add_renderer_report_commands(CommandRegistry& registry);

}
