#include "services/mayhem/backend_requests.hpp"
#include <array>
#include <ranges>
#include "base/core/log.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem::requests"};
constexpr std::array<Duration, 2> pauses{500ms, 1500ms};

MayhemRequestError describe(std::string_view failure) {
    if (failure == http_failure::timeout) return {.kind = "timeout", .retryable = true};
    if (failure == http_failure::broken) return {.kind = "response_body", .retryable = true};
    if (failure == cancelled) return {.kind = "cancelled"};
    return {.kind = "transport", .retryable = failure == http_failure::connect || failure == http_failure::tls};
}

bool may_pass(int status) { return status == 408 || status == 429 || (status >= 500 && status <= 599); }

}

Answered<Json> send_mayhem_request(const Scope& scope, HttpClient& http, const MayhemRequest& request) {
    HttpRequest sent{.url = request.url, .limits = {.total = request.timeout}};
    if (request.body) sent.json(*request.body).method = "POST";
    if (!request.token.empty()) sent.headers.emplace_back("Authorization", fmt::format("Bearer {}", request.token));

    const auto response = http.send(scope, std::move(sent));
    if (!response) return std::unexpected(describe(response.error().cause()));
    if (!response->ok())
        return std::unexpected(MayhemRequestError{"http_status", response->status, may_pass(response->status)});
    auto answer = parse_json(response->body);
    if (!answer) return std::unexpected(MayhemRequestError{.kind = "response_decode"});
    return *std::move(answer);
}

Answered<Json> with_retries(const Scope& scope, int retries, const std::function<Answered<Json>()>& attempt) {
    auto answer = attempt();
    for (const Duration pause : pauses | std::views::take(retries)) {
        if (answer || !answer.error().retryable || !scope.sleep(pause)) break;
        answer = attempt();
    }
    return answer;
}

Answered<Json> fetch_static_with_retry(const Scope& scope, HttpClient& http, std::string url, std::string token,
                                       std::optional<Json> body) {
    const MayhemRequest request{std::move(url), std::move(token), std::move(body), 45s};
    auto answer = with_retries(scope, 1, [&] { return send_mayhem_request(scope, http, request); });
    if (!answer && answer.error().kind != "cancelled")
        log::warn(target, "mayhem: static request failed after bounded attempts",
                  {{"reason", answer.error().kind}, {"status", answer.error().status}});
    return answer;
}

bool MayhemTaskSlot::start(std::string key, std::function<void(Scope&)> body) {
    if (key == key_) return false;
    abort();
    key_ = std::move(key);
    task_ = tasks_.start(name_, std::move(body));
    return true;
}

bool MayhemTaskSlot::abort() {
    task_.request_stop();
    return detach();
}

bool MayhemTaskSlot::detach() {
    task_ = {};
    return !std::exchange(key_, {}).empty();
}

void MayhemTaskSlot::abort_and_clear(std::string& companion) {
    if (abort()) companion.clear();
}

void MayhemTaskSlot::detach_and_clear(std::string& companion) {
    if (detach()) companion.clear();
}

}
