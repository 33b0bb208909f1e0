#include "commands/account/sign_in.hpp"
#include "base/core/json_fields.hpp"
#include "commands/account/auth.hpp"
#include "commands/account/token_check.hpp"
#include "services/backend/endpoints.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view no_answer = "connect";

Json refusal(std::string_view reason) { return Json::object({{"success", false}, {"error", reason}}); }

struct Admission {
    std::string token, user;
};

// Or what the service has against it
std::expected<Admission, std::string> ask_service(const Scope& scope, HttpClient& http, const std::string& base,
                                                  const Json& login) {
    const bool by_google = login["credential"].is_text();
    const backend::Endpoint& question = by_google ? backend::endpoint::google_sign_in : backend::endpoint::sign_in;
    HttpRequest request{.method = std::string(question.method),
                        .url = base + std::string(question.path),
                        .limits = {.connect = 4s, .total = 10s, .body = question.longest_answer}};
    request.json(by_google ? Json::object({{"provider", "google"}, {"credential", login["credential"]}})
                           : Json::object({{"identifier", login["identifier"]}, {"password", login["password"]}}));
    const auto response = http.send(scope, std::move(request));
    if (!response) return std::unexpected(std::string(no_answer));

    const Json said = parse_json(response->body).value_or(Json());
    Admission admission{std::string(trim(text_of(said["token"]))), std::string(text_of(said["user"]["username"]))};
    if (response->ok() && !admission.token.empty()) return admission;
    return std::unexpected(std::string(said["error"].as_text().value_or(no_answer)));
}

Result<Json> sign_in(settings::AuthSession& session, CommandCall& call) {
    const std::string base = session.service_address();
    HttpClient& http = call.application.managed().get<HttpClient>();
    const auto admission = ask_service(call.scope, http, base, call["payload"]);
    if (!admission) return refusal(admission.error());

    return persist_session(session, call.application,
                           Json::object({{"token", admission->token}, {"user", admission->user}}),
                           [&](const settings::TokenCheck& check) { return check_token(call.scope, http, check); });
}

}

void add_sign_in_command(CommandRegistry& registry, settings::AuthSession& session) {
    registry.add("auth_sign_in", [&session](CommandCall& call) { return sign_in(session, call); });
}

}
