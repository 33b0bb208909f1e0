#include "services/settings/runtime_auth.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"

namespace tarnivel::settings {

std::string_view auth_session_token(const Json& session) {
    const Json* token = session.find("token");
    return trim((token ? *token : session["access_token"]).as_text().value_or(""));
}

std::optional<std::string> runtime_auth_token(const Settings& settings) {
    const auto session = settings.read_setting_value("authSession");
    const std::string_view token = auth_session_token(*session);
    if (token.empty()) return {};
    return std::string(token);
}

RuntimeAuthStatus runtime_auth_mode(const Settings& settings) {
    if (!runtime_auth_token(settings)) return {};
    return {.authenticated = true, .has_token = true, .source = "token"};
}

bool is_runtime_authenticated(const Settings& settings) { return runtime_auth_mode(settings).authenticated; }

std::string auth_token_scope_hash(const Settings& settings) {
    const auto token = runtime_auth_token(settings);
    std::string content(8, '\0');
    if (token) {
        content.front() = 1;
        content += *token;
        content += '\xFF';
    }
    return std::to_string(siphash_1_3(content));
}

void RuntimeAuthStatus::write(JsonWriter& writer) const {
    writer.object()
        .member("authenticated", authenticated)
        .member("hasToken", has_token)
        .member("devBypass", dev_bypass)
        .member("source", source)
        .end();
}

}
