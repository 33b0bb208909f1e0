#pragma once
#include <string>
#include <string_view>
#include "platform/net/http.hpp"

namespace tarnivel::commands {

// Who signs in with Google, and the secrets of this one attempt
struct GoogleAttempt {
    std::string client_id, client_secret;  // the latter may be empty
    std::string state, nonce, code_verifier;
    std::string redirect_uri;

    static GoogleAttempt begin(std::string client_id, std::string client_secret);
};

std::string google_authorization_url(const GoogleAttempt& attempt, std::string_view locale);

// The user's identity as Google states it, byte for byte, for the code that the browser brought.
Result<std::string> exchange_google_code(const Scope& scope, HttpClient& http, const GoogleAttempt& attempt,
                                         std::string_view code);

// Whether the identity was stated for this attempt, and not for an earlier one.
bool has_nonce(std::string_view id_token, std::string_view nonce);

}
