#include "commands/account/google_redirect.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/text.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view callback_path = "/oauth/google/callback";
constexpr std::size_t longest_code = 4096;
constexpr int accepted_status = 200, refused_status = 400;

bool is_for(const ServerRequest& request, std::string_view host) {
    std::size_t hosts = 0;
    for (const auto& [name, value] : request.headers)
        if (ascii_equal(name, "host") && (++hosts > 1 || trim(value) != host)) return false;
    return hosts == 1 && request.method == "GET" && request.path() == callback_path &&
           request.target.find('#') == request.target.npos;
}

// The values that count; nothing when one of them stands there twice.
std::optional<std::map<std::string, std::string, std::less<>>> values_of(const ServerRequest& request) {
    const auto url = Url::parse("http://localhost" + request.target);
    if (!url) return {};
    std::map<std::string, std::string, std::less<>> values;
    for (auto& [key, value] : url->query_values())
        if (one_of(key, {"code", "state", "error"}) && !values.emplace(key, std::move(value)).second) return {};
    return values;
}

}

GoogleCallback parse_google_callback(const ServerRequest& request, std::string_view host, std::string_view state) {
    if (!is_for(request, host)) return {};
    const auto values = values_of(request);
    if (!values || !values->contains("state") || values->at("state") != state) return {};

    const auto code = values->find("code"), error = values->find("error");
    if (code == values->end() && error != values->end() && error->second == "access_denied")
        return {true, fail(std::string(google::cancelled))};
    if (code == values->end() || error != values->end() || code->second.empty() || code->second.size() > longest_code)
        return {.genuine = true};
    return {true, code->second};
}

HttpResponse google_callback_page(std::string_view locale, bool accepted) {
    const std::string_view title = native_text(locale, "google_sign_in.title");
    const std::string page = fmt::format(
        "<!doctype html><html lang=\"{}\"><meta charset=\"utf-8\">"
        "<meta name=\"viewport\" content=\"width=device-width,initial-scale=1\">"
        "<title>{}</title><h1>{}</h1><p>{}</p></html>",
        locale == "en-US" ? "en" : "zh-CN", title, title, native_text(locale, "google_sign_in.text"));
    return {.status = accepted ? accepted_status : refused_status,
            .headers = {{"Content-Type", "text/html; charset=utf-8"},
                        {"Content-Length", std::to_string(page.size())},
                        {"Cache-Control", "no-store"},
                        {"Referrer-Policy", "no-referrer"},
                        {"Content-Security-Policy", "default-src 'none'; frame-ancestors 'none'; base-uri 'none'"},
                        {"X-Content-Type-Options", "nosniff"},
                        {"Connection", "close"}},
            .body = page};
}

Result<> GoogleRedirect::listen() {
    auto server = LoopbackServer::start({
        .http = [this](const ServerRequest& request) { return answer(request); },
        .answered =
            [this](int status) {
                if (status == accepted_status) came_back_.raise();
            },
        .head_limit = 8 << 10,
        .body_limit = 0,
        // Browsers open connections in advance and say nothing on them.
        .request_within = 2s,
        .unreadable = google_callback_page(locale_, false),
    });
    if (!server) return fail(std::string(google::unavailable));
    server_ = *std::move(server);
    port_ = server_->port();
    return {};
}

std::string GoogleRedirect::host() const { return fmt::format("127.0.0.1:{}", port_.load()); }
std::string GoogleRedirect::address() const { return fmt::format("http://{}{}", host(), callback_path); }

HttpResponse GoogleRedirect::answer(const ServerRequest& request) {
    GoogleCallback callback = parse_google_callback(request, host(), state_);
    const auto code = code_.lock();
    const bool accepted = callback.genuine && !*code;
    if (accepted) *code = std::move(callback.code);
    return google_callback_page(locale_, accepted);
}

Result<std::string> GoogleRedirect::wait_for_code(const Scope& scope) {
    TRY(came_back_.wait(scope));
    server_.reset();
    return *code_.copy();
}

}
