#include "services/settings/auth_session.hpp"
#include "base/core/codecs.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::settings {

namespace {

constexpr log::Target target{"tarnivel_app_lib::runtime_auth"};

bool is_confirmed_for(const Json& session, std::string_view token) {
    return session["token"].as_text() == token && session["authorityVerified"].as_bool().value_or(false);
}

// Without the backend's word a user has no privileges.
Json session_for_token(const Json& stored, std::string_view token, std::int64_t now) {
    const bool confirmed = is_confirmed_for(stored, token);
    const auto granted = [&](std::string_view key) { return confirmed && stored[key].as_bool().value_or(false); };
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
                         {"authoritySource", confirmed ? "server_users_me" : "unverified"},
                         {"authorityVerifiedAt", kept("authorityVerifiedAt")},
                         {"savedAt", now}});
}

}

std::string token_subject(std::string_view token) {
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

Json normalise_remembered_login(const Json& stored, std::int64_t now) {
    const Json* own = stored.find("identifier");
    const std::string_view identifier = trim((own ? *own : stored["username"]).as_text().value_or(""));
    if (identifier.empty()) return {};
    return Json::object({{"identifier", identifier}, {"savedAt", stored["savedAt"].as_i64().value_or(now)}});
}

Result<Json> migrate_legacy_remembered_login(Settings& settings, Clock& clock) {
    const auto stored = settings.read_setting_value("rememberedLogin");
    Json normal = normalise_remembered_login(*stored, clock.unix_ms());
    if (normal != *stored) TRY(settings.store_setting_value("rememberedLogin", normal));
    return normal;
}

Json AuthSession::read_auth_session() {
    if (auto migrated = migrate_legacy_remembered_login(settings_, clock_); !migrated)
        log::warn(target, "failed to migrate legacy remembered login", {{"err", migrated.error().text()}});
    Json session = *settings_.read_setting_value("authSession");
    bind_user_scope_from_session(session);
    return session;
}

Result<Json> AuthSession::sync_session_token(std::string_view token) {
    bump_auth_session_generation();
    token = trim(token);
    const auto stored = settings_.read_setting_value("authSession");
    Json session = token.empty() ? Json() : session_for_token(*stored, token, clock_.unix_ms());
    TRY(replace_session(session));
    return session;
}

Result<> AuthSession::clear_auth_session() {
    bump_auth_session_generation();
    return replace_session(nullptr);
}

Result<> AuthSession::replace_session(Json session) {
    AuthChange change{.token_before = runtime_auth_token(settings_)};
    const bool signed_in = !session.is_null();
    TRY(settings_.store_setting_value("authSession", session));
    change.token = runtime_auth_token(settings_);
    shell.notify(change);
    bind_user_scope_from_session(session);
    TRY(settings_.store_setting_value("authSessionClearedAt", signed_in ? Json() : Json(clock_.unix_ms())));
    changed.notify(change);
    return {};
}

void AuthSession::bind_user_scope_from_session(const Json& session) {
    const std::string before = current_user_scope_key();
    set_current_user_scope(session_identity(session));
    if (current_user_scope_key() != before) user_changed.notify();
}

}
