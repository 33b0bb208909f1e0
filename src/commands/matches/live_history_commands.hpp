#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::commands {

// The main window looks into the recorded games of the player who is signed in and connected.
void add_live_history_commands(CommandRegistry& registry, const settings::Settings& settings);

}
