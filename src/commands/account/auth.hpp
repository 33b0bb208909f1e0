#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/inbound.hpp"
#include "services/settings/auth_session.hpp"

namespace tarnivel::commands {

// The sign-in session and the remembered login, as pages read and change them.
void add_auth_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                       settings::AuthSession& session);

// Local clients that know this run's key may ask for the sign-in token and hand in a new one.
void add_token_messages(bridge::InboundMessages& inbound, const bridge::ServiceContext& context,
                        settings::AuthSession& session);

}
