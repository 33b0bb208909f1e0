#include "commands/account/auth.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "commands/account/sign_in.hpp"
#include "commands/account/token_check.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::ws_server::inbound"};
const Json success = Json::object({{"success", true}});

Result<Json> persist_remembered_login(settings::Settings& settings, const Json& payload) {
    const Json login = settings::normalise_remembered_login(payload, system_clock().unix_ms());
    TRY(settings.store_setting_value("rememberedLogin", login));
    if (login.is_null()) return Json::object({{"success", false}, {"cleared", true}, {"error", "invalid_payload"}});
    return success;
}

// Who it is; the token itself goes only to pages that may know it.
Json public_view(const Json& session) {
    return Json::object({{"user", session["user"]},
                         {"role", session["role"]},
                         {"savedAt", session["savedAt"]},
                         {"debugToolsAllowed", session["debugToolsAllowed"].as_bool().value_or(false)},
                         {"authorityVerified", session["authorityVerified"].as_bool().value_or(false)}});
}

void tell_pages(const bridge::ServiceContext& context, std::string_view token) {
    bridge::emit_by_access(context.application, "auth_read_session", "token-updated", token, !token.empty());
}

}

Result<Json> persist_session(settings::AuthSession& session, Application& application, const Json& signed_in,
                             const settings::AuthSession::CheckToken& check_token) {
    auto written = session.persist_session(signed_in, check_token);
    if (!written && written.error().cause() == settings::AuthSession::overtaken)
        return Json::object({{"success", false}, {"stale", true}, {"authorityVerified", false}});
    if (!written) return written;
    if (written->is_null()) return Json::object({{"success", false}, {"cleared", true}});
    Json view = public_view(*written);
    Json answer = Json::object({{"success", true}, {"authorityVerified", view["authorityVerified"]}});
    bridge::emit_to_all(application, "auth-session-updated", std::move(view));
    return answer;
}

void add_auth_commands(CommandRegistry& registry, const bridge::ServiceContext& context,
                       settings::AuthSession& session) {
    settings::Settings& settings = context.settings;
    registry.add("auth_read_session", [&session](CommandCall&) -> Result<Json> { return session.read_auth_session(); });
    add_sign_in_command(registry, session);
    registry.add("auth_persist_session", [&session](CommandCall& call) {
        return persist_session(session, call.application, call["payload"], [&](const settings::TokenCheck& check) {
            return check_token(call.scope, call.application.managed().get<HttpClient>(), check);
        });
    });
    registry.add("auth_clear_session", [&session](CommandCall&) -> Result<Json> {
        TRY(session.clear_auth_session());
        return success;
    });
    registry.add("auth_sync_token_to_runtime", [context, &session](CommandCall& call) -> Result<Json> {
        Json written = TRY(session.sync_session_token(call.text("token")));
        tell_pages(context, written["token"].as_text().value_or(""));
        return written;
    });
    registry.add("auth_request_token_sync", [context, &session](CommandCall&) -> Result<Json> {
        const Json stored = session.read_auth_session();
        const Json* own = stored.find("token");
        const std::string_view token = (own ? *own : stored["access_token"]).as_text().value_or("");
        if (!token.empty()) tell_pages(context, token);
        return Json::object({{"success", true}, {"hasToken", !token.empty()}});
    });

    registry.add("auth_read_remembered_login",
                 [&settings](CommandCall&) { return settings::migrate_legacy_remembered_login(settings); });
    registry.add("auth_persist_remembered_login",
                 [&settings](CommandCall& call) { return persist_remembered_login(settings, call["payload"]); });
    registry.add("auth_clear_remembered_login", [&settings](CommandCall&) -> Result<Json> {
        TRY(settings.store_setting_value("rememberedLogin", nullptr));
        return success;
    });
}

void add_token_messages(bridge::InboundMessages& inbound, const bridge::ServiceContext& context,
                        settings::AuthSession& session) {
    using bridge::InboundMessage;
    using bridge::InboundPeer;

    inbound.add(
        "ASK_FOR_TOKEN",
        [&session](const InboundMessage&, const InboundPeer& peer) -> Result<> {
            const Json stored = session.read_auth_session();
            peer.reply(Json::object({{"type", "BROADCAST_TOKEN"}, {"token", stored["token"].as_text().value_or("")}})
                           .to_text());
            return {};
        },
        bridge::Sender::own_page);
    inbound.add(
        "BROADCAST_TOKEN",
        [context, &session](const InboundMessage& message, const InboundPeer&) -> Result<> {
            const std::string_view token = trim(message.token ? std::string_view(*message.token) : "");
            if (token.empty()) return {};
            if (auto stored = session.sync_session_token(token); !stored) {
                log::warn(target, "BROADCAST_TOKEN persist failed", {{"err", stored.error().text()}});
                return {};
            }
            bridge::broadcast_to_authenticated(context.bridge, {"BROADCAST_TOKEN", Json::object({{"token", token}})});
            tell_pages(context, token);
            return {};
        },
        bridge::Sender::own_page);
}

}
