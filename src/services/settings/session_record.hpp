#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// The record that is stored of a signed-in user. What it grants him is the backend's word alone, for one token.
namespace tarnivel::settings {

// The user that a token was issued for, as it says itself; its signature isn't looked at. Empty when it names none.
std::string token_subject(std::string_view token);
std::string session_user_name(std::string_view given, std::string_view token);

// Tells who is signed in with which League account from all others, also when he gets a new token; nothing without
// both.
std::optional<std::string> auth_identity_digest(std::string_view token, std::string_view account);

// What the backend says of a token's user.
struct UserAuthority {
    std::string user;
    Json voice_policy;
    std::string role = "user";
    bool debug_tools_allowed = false, beta_debug_tools = false, tester = false;
};

bool is_confirmed_for(const Json& session, std::string_view token);

// A token that came without the backend's word. What it said before of the same one still holds.
Json synced_session(const Json& stored, std::string_view token, std::int64_t now);

// Where and when a token was shown to the backend
struct TokenCheck {
    std::string token;
    std::string api_base;
    std::int64_t at = 0;
};
Json verified_session(const TokenCheck& check, const UserAuthority& authority);
Json unprivileged_session(const TokenCheck& check, std::string_view given_user);

}
