#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// How matches are recorded and where recordings go, and what the player should know about that. For the main window.
void add_recording_setup_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
