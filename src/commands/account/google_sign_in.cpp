#include "commands/account/google_sign_in.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "commands/account/google_redirect.hpp"
#include "commands/account/google_tokens.hpp"
#include "platform/system/shell.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::commands {

namespace {

constexpr log::Target target{"tarnivel_app_lib::auth_google"};
constexpr std::string_view client_domain = ".apps.googleusercontent.com", invalid = "google_sign_in_invalid_request";
constexpr std::size_t longest_client_id = 256, longest_request_id = 80;
constexpr Duration longest_sign_in = 300s;

bool consists_of_letters_digits_hyphens(std::string_view text) {
    return !text.empty() &&
           std::ranges::all_of(text, [](char c) { return is_ascii_letter(c) || is_ascii_digit(c) || c == '-'; });
}

Result<> check_caller(const CommandCall& call) {
    if (call.window.label() != "main") return fail("google_sign_in_requires_main");
    return {};
}

Result<> check_request_id(std::string_view id) {
    if (id.size() > longest_request_id || !consists_of_letters_digits_hyphens(id)) return fail(std::string(invalid));
    return {};
}

// What the user sees of it is a code; why it was given stands in the log.
std::unexpected<Error> failed_because(const Error& reason) {
    log::warn(target, "sign-in with Google failed", {{"err", reason.text()}});
    return fail(std::string(google::failed));
}

Result<Json> sign_in(const Scope& scope, HttpClient& http, std::string_view client_id, std::string_view locale) {
    const auto& build = settings::ReleaseBuild::current();
    const bool is_ours = client_id == build.google_client_id;
    GoogleAttempt attempt =
        GoogleAttempt::begin(std::string(client_id), is_ours ? build.google_client_secret : std::string());
    GoogleRedirect redirect(attempt.state, std::string(locale));
    TRY(redirect.listen());
    attempt.redirect_uri = redirect.address();
    if (auto opened = open_url(google_authorization_url(attempt, locale)); !opened) {
        log::warn(target, "the browser could not be opened", {{"err", opened.error().text()}});
        return fail(std::string(google::unavailable));
    }
    const std::string code = TRY(redirect.wait_for_code(scope));
    auto id_token = exchange_google_code(scope, http, attempt, code);
    if (!id_token) return failed_because(id_token.error());
    return Json::object({{"credential", *id_token}});
}

class GoogleSignIn {
public:
    Result<Json> run(const CommandCall& call) {
        TRY(check_caller(call));
        if (!is_valid_google_client_id(call.text("clientId"))) return fail("google_sign_in_invalid_client");
        if (!one_of(call.text("locale"), {"zh-CN", "en-US"})) return fail(std::string(invalid));
        TRY(check_request_id(call.text("requestId")));

        Cancellable running(call.scope.within(longest_sign_in));
        if (!begin(call.text("requestId"), running)) return fail("google_sign_in_busy");
        const AtExit ended([&] { pending_.lock()->reset(); });
        auto result = sign_in(running.scope(), call.application.managed().get<HttpClient>(), call.text("clientId"),
                              call.text("locale"));
        // What ended the attempt counts, not where it was just then.
        if (running.scope().stopping()) return fail(std::string(google::cancelled));
        if (!running.scope().check()) return fail("google_sign_in_timeout");
        return result;
    }

    Result<Json> cancel(const CommandCall& call) {
        TRY(check_caller(call));
        TRY(check_request_id(call.text("requestId")));
        const auto pending = pending_.lock();
        if (*pending && (*pending)->request_id == call.text("requestId")) (*pending)->running.cancel();
        return Json();
    }

private:
    struct Pending {
        std::string request_id;
        Cancellable& running;
    };

    bool begin(std::string_view request_id, Cancellable& running) {
        const auto pending = pending_.lock();
        if (*pending) return false;
        pending->emplace(std::string(request_id), running);
        return true;
    }

    Guarded<std::optional<Pending>> pending_;
};

}

bool is_valid_google_client_id(std::string_view text) {
    if (text.size() > longest_client_id || !text.ends_with(client_domain)) return false;
    text.remove_suffix(client_domain.size());
    const std::size_t hyphen = text.find('-');
    return hyphen != 0 && hyphen != text.npos && std::ranges::all_of(text.substr(0, hyphen), is_ascii_digit) &&
           consists_of_letters_digits_hyphens(text.substr(hyphen + 1));
}

void add_google_sign_in_commands(CommandRegistry& registry) {
    auto sign_in = std::make_shared<GoogleSignIn>();
    registry.add("auth_google_sign_in", [sign_in](CommandCall& call) { return sign_in->run(call); });
    registry.add("auth_google_cancel_sign_in", [sign_in](CommandCall& call) { return sign_in->cancel(call); });
}

}
