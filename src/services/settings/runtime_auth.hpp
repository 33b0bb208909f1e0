#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/settings/settings.hpp"

// Whether the user is signed in, as every runtime feature asks it. Nothing is cached: the next call sees a change.
namespace tarnivel::settings {

struct RuntimeAuthStatus {
    bool authenticated = false;
    bool has_token = false;
    bool dev_bypass = false;
    std::string_view source = "none";  // or "token"

    void write(JsonWriter& writer) const;  // as one object
};

std::optional<std::string> runtime_auth_token(const Settings& settings);
RuntimeAuthStatus runtime_auth_mode(const Settings& settings);
bool is_runtime_authenticated(const Settings& settings);

// Names the signed-in user, or nobody, where something belongs to one sign-in. Doesn't give the token away.
std::string auth_token_scope_hash(const Settings& settings);

// The token of a stored session, trimmed; empty when there is none. `access_token` counts only where `token` is absent.
std::string_view auth_session_token(const Json& session);

}
