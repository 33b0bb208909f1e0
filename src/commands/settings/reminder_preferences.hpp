#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// How many reminders the player wants during a game, and which.
void add_reminder_preference_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
