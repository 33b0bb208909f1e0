#include "commands/account/token_check.hpp"
#include "base/core/json_fields.hpp"
#include "services/backend/endpoints.hpp"

namespace tarnivel::commands {

using settings::AuthorityVerdict;
using settings::UserAuthority;

namespace {

const Json& first_named(const Json& answer, Keys keys) {
    static const Json none;
    const Json* found = first_member(answer, keys);
    return found ? *found : none;
}

std::string role_of(const Json& answer) {
    std::string role = ascii_lower(trim(text_of(answer["role"])));
    return role.empty() ? "user" : role;
}

std::string shown(int status) { return fmt::format("{} {}", status, reason_phrase(status)); }

}

Result<UserAuthority> parse_client_shell_authority(const Json& answer, std::string_view token) {
    const std::string_view user = trim(text_of(first_named(answer, {"username", "user"})));
    if (user.empty()) return fail("client shell authority response omitted username");
    const std::string subject = settings::token_subject(token);
    if (!subject.empty() && subject != user) return fail("client shell authority subject mismatch");
    const auto grants = [&](Keys keys) { return first_named(answer, keys).as_bool() == true; };
    return UserAuthority{.user = std::string(user),
                         .voice_policy = answer["voice_policy"],
                         .role = role_of(answer),
                         .debug_tools_allowed = grants({"debug_tools_allowed", "debugToolsAllowed"}),
                         .beta_debug_tools = grants({"beta_debug_tools", "betaDebugTools"}),
                         .tester = grants({"tester"})};
}

AuthorityVerdict check_token(const Scope& scope, HttpClient& http, const settings::TokenCheck& check) {
    using enum AuthorityVerdict::Kind;
    if (check.api_base.empty()) return {.kind = unavailable, .reason = "desktop API base is unavailable"};
    // Not by way of the program's other questions: those carry the token of who is signed in already.
    constexpr const backend::Endpoint& question = backend::endpoint::user_check;
    auto response =
        http.send(scope, {.method = std::string(question.method),
                          .url = url(check.api_base + std::string(question.path), {}, {{"scope", "client_shell"}}),
                          .headers = {{"Authorization", "Bearer " + check.token}},
                          .limits = {.connect = 4s, .total = 8s, .body = question.longest_answer},
                          .redirects = 10});
    if (!response) return {.kind = unavailable, .reason = response.error().text()};

    const int status = response->status;
    if (status >= 400 && status < 500)
        return {.kind = rejected, .reason = "client shell authority rejected token with " + shown(status)};
    if (status >= 500 && status < 600)
        return {.kind = unavailable, .reason = "client shell authority unavailable with " + shown(status)};
    const auto answer = parse_json(response->body);
    if (!answer)
        return {.kind = rejected, .reason = "invalid client shell authority response: " + answer.error().text()};
    auto authority = parse_client_shell_authority(*answer, check.token);
    if (!authority) return {.kind = rejected, .reason = authority.error().text()};
    return {.kind = confirmed, .authority = *std::move(authority)};
}

}
