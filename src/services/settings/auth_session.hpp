#pragma once
#include <atomic>
#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/observers.hpp"
#include "services/settings/session_record.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::settings {

// The login that the user wants to find filled in: {identifier, savedAt}, or null. Other forms come from older
// versions and are rewritten when they are read.
Json normalise_remembered_login(const Json& stored, std::int64_t now);
Result<Json> migrate_legacy_remembered_login(Settings& settings, Clock& clock = system_clock());

// What a change of the sign-in session means for others. Tokens are those that requests to the backend carry.
struct AuthChange {
    std::optional<std::string> token_before;
    std::optional<std::string> token;  // nothing when nobody is signed in any more

    bool token_changed() const { return token_before != token; }
};

// What the backend said of a token, or why it said nothing.
struct AuthorityVerdict {
    enum class Kind { confirmed, rejected, unavailable } kind;
    UserAuthority authority;  // of a confirmed one
    std::string reason;       // of the others
};

// The signed-in user's session: one record under `authSession`.
class AuthSession {
public:
    explicit AuthSession(Settings& settings, Clock& clock = system_clock()) : settings_(settings), clock_(clock) {}

    Json read_auth_session();  // null when nobody is signed in

    // Takes over the token that a page or a local client has. Privileges that the backend confirmed stay only with the
    // same token. An empty one signs out. Returns the new record, or null.
    Result<Json> sync_session_token(std::string_view token);
    Result<> clear_auth_session();

    std::string service_address() const;  // whose tokens these are

    // Takes over the token of who has just signed in, with the privileges that the backend confirms; that may take a
    // while. Returns the new record, or null after an empty token, which signs out. Fails with `overtaken`, and changes
    // nothing, when the session was changed meanwhile.
    using CheckToken = std::function<AuthorityVerdict(const TokenCheck&)>;
    Result<Json> persist_session(const Json& signed_in, const CheckToken& check_token);
    static constexpr std::string_view overtaken = "stale";

    // Grows with every attempt to change the session, so that an earlier one which still waits for the network can
    // tell that it is out of date.
    std::uint64_t auth_session_generation() const { return generation_; }

    // The records that are written from now on belong to another user.
    Observers<> user_changed;

    // Told of every change, in this order: what the user sees, then, once the records belong to the new user, the rest.
    Observers<const AuthChange&> shell, changed;

private:
    // Makes the new record from the stored one, and nobody else changes that meanwhile.
    using Make = std::function<Result<Json>(const Json& stored)>;
    Result<Json> replace_session(const Make& make);
    void bind_user_scope();

    Settings& settings_;
    Clock& clock_;
    std::atomic<std::uint64_t> generation_ = 0;
    std::mutex binding_;
};

}
