#include "services/settings/auth_session.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/release_channel.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::settings {

namespace {

constexpr log::Target target{"tarnivel_app_lib::runtime_auth"};

std::optional<std::string> token_of(const Json& session) {
    const std::string_view token = auth_session_token(session);
    return token.empty() ? std::nullopt : std::optional<std::string>(token);
}

void log_verdict(const AuthorityVerdict& verdict, const Json& written) {
    using enum AuthorityVerdict::Kind;
    if (verdict.kind == rejected)
        log::warn(target, "client shell authority rejected; clearing local privileges", {{"reason", verdict.reason}});
    if (verdict.kind != unavailable) return;
    log::warn(target,
              written["authorityVerified"].as_bool() == true
                  ? "failed to refresh client shell authority; preserving verified session"
                  : "failed to verify client shell authority; persisting unprivileged session",
              {{"err", verdict.reason}});
}

Json session_after(const AuthorityVerdict& verdict, const TokenCheck& check, const Json& stored,
                   std::string_view user) {
    if (verdict.kind == AuthorityVerdict::Kind::confirmed) return verified_session(check, verdict.authority);
    // A backend that can't be reached takes nothing back.
    if (verdict.kind == AuthorityVerdict::Kind::unavailable && is_confirmed_for(stored, check.token)) {
        Json kept = stored;
        kept.set("savedAt", check.at);
        kept.set("apiBase", check.api_base);
        return kept;
    }
    return unprivileged_session(check, user);
}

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
    if (normal == *stored) return normal;
    const auto migrate = [&](SettingsDocument& document) -> Result<> {
        // He may just have cleared it.
        normal = normalise_remembered_login(document["rememberedLogin"], clock.unix_ms());
        document.set("rememberedLogin", normal);
        return {};
    };
    TRY(settings.change_settings(migrate, Settings::Unwritten::kept));
    return normal;
}

Json AuthSession::read_auth_session() {
    if (auto migrated = migrate_legacy_remembered_login(settings_, clock_); !migrated)
        log::warn(target, "failed to migrate legacy remembered login", {{"err", migrated.error().text()}});
    bind_user_scope();
    // One whose token can't be unsealed says no more than whose records these are.
    const auto session = settings_.read_setting_value("authSession");
    return auth_session_token(*session).empty() ? Json() : *session;
}

Result<Json> AuthSession::sync_session_token(std::string_view token) {
    ++generation_;
    token = trim(token);
    return replace_session([&](const Json& stored) -> Result<Json> {
        return token.empty() ? Json() : synced_session(stored, token, clock_.unix_ms());
    });
}

Result<> AuthSession::clear_auth_session() {
    TRY(sync_session_token(""));
    return {};
}

std::string AuthSession::service_address() const { return effective_api_base_url(settings_); }

Result<Json> AuthSession::persist_session(const Json& signed_in, const CheckToken& check_token) {
    const std::uint64_t generation = ++generation_;
    const TokenCheck check{.token = std::string(json_first_string(signed_in, {"token", "access_token"})),
                           .api_base = service_address(),
                           .at = clock_.unix_ms()};
    if (check.token.empty()) return sync_session_token("");

    const AuthorityVerdict verdict = check_token(check);
    Json written = TRY(replace_session([&](const Json& stored) -> Result<Json> {
        if (generation != generation_) return fail(std::string(overtaken));
        return session_after(verdict, check, stored, json_first_string(signed_in, {"user", "username"}));
    }));
    log_verdict(verdict, written);
    return written;
}

Result<Json> AuthSession::replace_session(const Make& make) {
    Json session;
    AuthChange change;
    TRY(settings_.change_settings([&](SettingsDocument& document) -> Result<> {
        session = TRY(make(document["authSession"]));
        change = {.token_before = token_of(document["authSession"]), .token = token_of(session)};
        document.set("authSession", session);
        document.set("authSessionClearedAt", session.is_null() ? Json(clock_.unix_ms()) : Json());
        return {};
    }));
    shell.notify(change);
    bind_user_scope();
    changed.notify(change);
    return session;
}

void AuthSession::bind_user_scope() {
    {
        // Of two changes at once the later one counts, also when the earlier one comes here last.
        const std::lock_guard binding(binding_);
        const std::string before = current_user_scope_key();
        restore_user_scope_from_settings(settings_);
        if (current_user_scope_key() == before) return;
    }
    user_changed.notify();
}

}
