/*
 * Builds the stored session as JSON, in three ways: after the backend has confirmed a token, after
 * a check that grants nothing, and when a token merely arrives. In the last case the stored record
 * is compared with the token, and rights carry over only if it was confirmed for that same one.
 * The user's name comes from the token itself where it names one.
 */
#include "services/settings/session_record.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"

namespace tarnivel::settings {

namespace {
constexpr std::string_view by_backend = "server_users_me", by_nobody = "unverified";
}

std::string token_subject(std::string_view token) {
    // A JWT is header, payload and signature with dots between them; the payload is the second
    // piece. A token without a dot, or with a payload that doesn't decode or parse, ends as an
    // empty subject and not as an error.
    const auto pieces = split(token, '.');
    if (pieces.size() < 2) return {};
    const auto bytes = from_base64(trim(pieces[1]), Base64::url_safe, false);
    const auto claims = bytes ? parse_json(*bytes) : fail("not base64");
    return claims ? std::string(trim((*claims)["sub"].as_text().value_or(""))) : std::string();
}

std::string session_user_name(std::string_view given, std::string_view token) {
    std::string subject = token_subject(token);
    return subject.empty() ? std::string(trim(given)) : subject;
}

std::optional<std::string> auth_identity_digest(std::string_view token, std::string_view account) {
    if (trim(token).empty() || trim(account).empty()) return {};
    const std::string subject = token_subject(token);
    // The tag keeps a subject and a token of the same text apart. Without a subject the token
    // itself stands for the user, so then a new token gives a new digest.
    const Json user = subject.empty() ? Json::array({"token", token}) : Json::array({"subject", subject});
    return sha256_hex(Json::array({user, account}).to_text());
}

bool is_confirmed_for(const Json& session, std::string_view token) {
    // A session without a token matches none, not even an empty one, because an absent optional
    // differs from every text.
    return session["token"].as_text() == token && session["authorityVerified"].as_bool().value_or(false);
}

Json synced_session(const Json& stored, std::string_view token, std::int64_t now) {
    const bool confirmed = is_confirmed_for(stored, token);
    const auto granted = [&](std::string_view key) { return confirmed && stored[key].as_bool().value_or(false); };
    // Null for an unconfirmed token. So a stored role "admin" under another token becomes "user",
    // while user name and API base stay without confirmation.
    const auto kept = [&](std::string_view key) { return confirmed ? stored[key] : Json(); };
    return Json::object({{"token", token},
                         {"user", session_user_name(stored["user"].as_text().value_or(""), token)},
                         {"voicePolicy", kept("voicePolicy")},
                         {"apiBase", stored["apiBase"].as_text().value_or("")},
                         {"role", kept("role").as_text().value_or("user")},
                         {"debugToolsAllowed", granted("debugToolsAllowed")},
                         {"betaDebugTools", granted("betaDebugTools")},
                         {"tester", granted("tester")},
                         {"authorityVerified", confirmed},
                         {"authoritySource", confirmed ? by_backend : by_nobody},
                         {"authorityVerifiedAt", kept("authorityVerifiedAt")},
                         {"savedAt", now}});
}

Json verified_session(const TokenCheck& check, const UserAuthority& authority) {
    return Json::object({{"token", check.token},
                         {"user", authority.user},
                         {"voicePolicy", authority.voice_policy},
                         {"apiBase", check.api_base},
                         {"role", authority.role},
                         {"debugToolsAllowed", authority.debug_tools_allowed},
                         {"betaDebugTools", authority.beta_debug_tools},
                         {"tester", authority.tester},
                         {"authorityVerified", true},
                         {"authoritySource", by_backend},
                         {"authorityVerifiedAt", check.at},
                         {"savedAt", check.at}});
}

// Leaves `voicePolicy` and `authorityVerifiedAt` out altogether, where a synced session without
// confirmation holds them as null.
Json unprivileged_session(const TokenCheck& check, std::string_view given_user) {
    return Json::object({{"token", check.token},
                         {"user", session_user_name(given_user, check.token)},
                         {"apiBase", check.api_base},
                         {"role", "user"},
                         {"debugToolsAllowed", false},
                         {"betaDebugTools", false},
                         {"tester", false},
                         {"authorityVerified", false},
                         {"authoritySource", by_nobody},
                         {"savedAt", check.at}});
}

}
