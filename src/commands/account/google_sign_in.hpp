#pragma once
#include "commands/dispatch/command_handler.hpp"

namespace tarnivel::commands {

// Signs the user in with his Google account, in his own browser. The page gets what Google states of him; nothing of it
// stays here. One such sign-in at a time.
void add_google_sign_in_commands(CommandRegistry& registry);

bool is_valid_google_client_id(std::string_view text);

}
