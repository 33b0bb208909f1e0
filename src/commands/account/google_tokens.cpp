#include "commands/account/google_tokens.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "commands/account/google_redirect.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view authorization_endpoint = "https://accounts.google.com/o/oauth2/v2/auth";
constexpr std::string_view token_endpoint = "https://oauth2.googleapis.com/token";
constexpr std::size_t largest_answer = 64 << 10, longest_id_token = 64 << 10;

using Fields = std::vector<std::pair<std::string_view, std::string_view>>;

std::string form_of(const Fields& fields) {
    std::string text;
    for (const auto& [name, value] : fields) {
        if (value.empty()) continue;
        text.append(text.empty() ? "" : "&").append(name).append("=");
        text += replace_all(encode_segment(value), "%20", "+");
    }
    return text;
}

std::string random_url_token() { return to_base64(random_bytes(32), Base64::url_safe, false); }

}

GoogleAttempt GoogleAttempt::begin(std::string client_id, std::string client_secret) {
    return {.client_id = std::move(client_id),
            .client_secret = std::move(client_secret),
            .state = random_url_token(),
            .nonce = random_url_token(),
            .code_verifier = random_url_token()};
}

std::string google_authorization_url(const GoogleAttempt& attempt, std::string_view locale) {
    const std::string challenge = to_base64(digest(Digest::sha256, attempt.code_verifier), Base64::url_safe, false);
    return fmt::format("{}?{}", authorization_endpoint,
                       form_of({{"client_id", attempt.client_id},
                                {"redirect_uri", attempt.redirect_uri},
                                {"response_type", "code"},
                                {"scope", "openid email profile"},
                                {"state", attempt.state},
                                {"nonce", attempt.nonce},
                                {"code_challenge", challenge},
                                {"code_challenge_method", "S256"},
                                {"prompt", "select_account"},
                                {"hl", locale == "en-US" ? "en" : "zh-CN"}}));
}

Result<std::string> exchange_google_code(const Scope& scope, HttpClient& http, const GoogleAttempt& attempt,
                                         std::string_view code) {
    const Json answer = TRY(http.get_json(scope, {.method = "POST",
                                                  .url = std::string(token_endpoint),
                                                  .headers = {{"Content-Type", "application/x-www-form-urlencoded"}},
                                                  .body = form_of({{"client_id", attempt.client_id},
                                                                   {"redirect_uri", attempt.redirect_uri},
                                                                   {"code", code},
                                                                   {"code_verifier", attempt.code_verifier},
                                                                   {"grant_type", "authorization_code"},
                                                                   {"client_secret", attempt.client_secret}}),
                                                  .limits = {.connect = 10s, .total = 20s, .body = largest_answer}}));
    const std::string id_token(answer["id_token"].as_text().value_or(""));
    if (!has_nonce(id_token, attempt.nonce)) return fail("no identity for this sign-in");
    return id_token;
}

bool has_nonce(std::string_view id_token, std::string_view nonce) {
    const auto pieces = split(id_token, '.');
    const bool is_token = id_token.size() <= longest_id_token && pieces.size() == 3 &&
                          std::ranges::none_of(pieces, [](std::string_view piece) { return piece.empty(); });
    if (!is_token) return false;
    const auto claims = from_base64(pieces[1], Base64::url_safe, false);
    const auto read = claims ? parse_json(*claims) : fail("not base64");
    return read && (*read)["nonce"].as_text() == nonce;
}

}
