#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/settings/auth_session.hpp"

namespace tarnivel::commands {

// Has the service let a player in, by his name or by what Google says of him, and remembers him once the service knows
// the token that came for him. Pages don't ask it themselves: they can't see whether its port is another user's by now.
void add_sign_in_command(CommandRegistry& registry, settings::AuthSession& session);

}
