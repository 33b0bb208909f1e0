/*
 * Puts questions to the backend with a bounded number of attempts, and holds the tasks that do so.
 * Each attempt ends in JSON or in a MayhemRequestError, whose retryable flag steers the loop and
 * whose is_news flag tells callers whether to log. MayhemTaskSlot is independent of this: it ties
 * one task to a key, so that starting the same key twice has no effect.
 */
#include "services/mayhem/backend_requests.hpp"
#include <array>
#include <ranges>
#include "base/core/log.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem::requests"};
// Also the upper bound for retries: one retry waits 500 ms, two wait 500 and then 1500 ms, and a
// higher number gets no further attempts.
constexpr std::array<Duration, 2> pauses{500ms, 1500ms};

bool may_pass(int status) { return status == 408 || status == 429 || (status >= 500 && status <= 599); }

MayhemRequestError describe(const backend::Attempt& attempt) {
    // Without an error it was the status that failed, so 503 may be tried again while 404 is
    // final.
    if (!attempt.error) return {.kind = "http_status", .status = attempt.status, .retryable = may_pass(attempt.status)};
    const std::string& cause = attempt.error->cause();
    if (cause == http_failure::timeout) return {.kind = "timeout", .retryable = true};
    if (cause == http_failure::broken) return {.kind = "response_body", .retryable = true};
    if (cause == cancelled) return {.kind = "cancelled", .is_news = false};
    if (cause == backend::not_offered) return {.kind = backend::not_offered, .is_news = false};
    return {.kind = "transport",
            .retryable = cause == http_failure::connect || cause == http_failure::tls,
            .is_news = backend::is_news(*attempt.error)};
}

Answered<Json> ask_once(const Scope& scope, backend::Service& service, const backend::Question& question) {
    const backend::Attempt attempt = service.ask_once(scope, question);
    // Both are checked, since an attempt can carry an error whatever its status says.
    if (!attempt.is_successful() || attempt.error) return std::unexpected(describe(attempt));
    auto answer = attempt.json();
    if (!answer) return std::unexpected(MayhemRequestError{.kind = "response_decode"});
    return *std::move(answer);
}

}

Answered<Json> ask_with_retries(const Scope& scope, backend::Service& service, int retries, backend::Question question,
                                const ReadAnswer& read) {
    // Works on the one question by reference, so a change made by read carries over to the next
    // attempt.
    const auto attempt = [&]() -> Answered<Json> {
        auto answer = ask_once(scope, service, question);
        return answer ? read(*std::move(answer), question) : answer;
    };
    auto answer = attempt();
    // Set after the first attempt, so that only repeated ones insist.
    question.insists = true;
    for (const Duration pause : pauses | std::views::take(retries)) {
        // When the sleep is cut short, the error of the last attempt is what the caller gets.
        if (answer || !answer.error().retryable || !scope.sleep(pause)) break;
        answer = attempt();
    }
    return answer;
}

Answered<Json> fetch_static_with_retry(const Scope& scope, backend::Service& service, backend::Question question) {
    // Limit and token replace whatever the caller had set.
    question.limit = 45s;
    question.token = backend::Token::if_signed_in;
    auto answer = ask_with_retries(scope, service, 1, std::move(question),
                                   [](Json found, backend::Question&) -> Answered<Json> { return found; });
    if (!answer && answer.error().is_news)
        log::warn(target, "mayhem: static request failed after bounded attempts",
                  {{"reason", answer.error().kind}, {"status", answer.error().status}});
    return answer;
}

bool MayhemTaskSlot::start(std::string key, std::function<void(Scope&)> body) {
    // An ended task still has its key here, so it isn't begun again until abort or detach clears
    // it. An empty key is refused by an empty slot.
    if (key == key_) return false;
    // Has to come before the new key is set, because abort clears key_.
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
    // Tells whether the slot had a key, not whether its task was still running.
    return !std::exchange(key_, {}).empty();
}

void MayhemTaskSlot::abort_and_clear(std::string& companion) {
    if (abort()) companion.clear();
}

void MayhemTaskSlot::detach_and_clear(std::string& companion) {
    if (detach()) companion.clear();
}

}
