#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::commands {

// By which pages find the pictures of the game, and the settings page empties what is kept of them.
void add_picture_commands(CommandRegistry& registry, const bridge::BridgeState& state);

}
