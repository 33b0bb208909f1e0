#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// How the program sees the game: the state of its recognition, what hides the game from it, and a report for support.
void add_recognition_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
