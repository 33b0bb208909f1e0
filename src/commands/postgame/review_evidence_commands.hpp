#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// What was recorded of the player's matches: a list of them, answers to questions about one, and what its video shows.
void add_review_evidence_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

}
