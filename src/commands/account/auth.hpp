#pragma once
#include "commands/dispatch/command_handler.hpp"
#include "services/bridge/inbound.hpp"
#include "services/settings/auth_session.hpp"

namespace tarnivel::commands {

// The sign-in session and the remembered login, as pages read and change them.
void add_auth_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                       settings::AuthSession& session);

// Remembers who has just signed in, tells all pages, and answers as "auth_persist_session" does.
Result<Json> persist_session(settings::AuthSession& session, Application& application, const Json& signed_in,
                             const settings::AuthSession::CheckToken& check_token);

// Local clients that know this run's key may ask for the sign-in token and hand in a new one.
void add_token_messages(bridge::InboundMessages& inbound, const bridge::ServiceContext& context,
                        settings::AuthSession& session);

}
