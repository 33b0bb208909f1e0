#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {

// The player's training challenge: how it goes, which one it is, and whether he takes it on in the next match
void add_training_commands(CommandRegistry& registry, const bridge::ServiceContext& context);

// The time of the last change that a stored profile tells of
std::uint64_t latest_profile_timestamp(const Json& profile);

}
