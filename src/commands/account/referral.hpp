#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::commands {

// What the main page needs for invitations. None of these fails: what can't be read is empty.
void add_referral_commands(CommandRegistry& registry, const bridge::BridgeState& state);

}
