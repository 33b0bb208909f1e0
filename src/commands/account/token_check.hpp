#pragma once
#include "platform/net/http.hpp"
#include "services/settings/auth_session.hpp"

namespace tarnivel::commands {

// Shows a token to the backend and asks whose it is. What pages say of their user counts for nothing.
settings::AuthorityVerdict check_token(const Scope& scope, HttpClient& http, const settings::TokenCheck& check);

Result<settings::UserAuthority> parse_client_shell_authority(const Json& answer, std::string_view token);

}
