#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// What recording does now, and what recordings take on the disk.
void add_recording_commands(CommandRegistry& registry);

}
