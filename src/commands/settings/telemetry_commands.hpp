#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// Which of the player's matches are sent or recorded for calibration, as he sees and decides it in the main window.
void add_telemetry_commands(CommandRegistry& registry);

}
