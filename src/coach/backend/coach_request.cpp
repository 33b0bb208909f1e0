/*
 * Sends a coach request to one address after the other until one attempt gives an outcome.
 * send_coach_request() adds the locale, fetches the token and prepares the request once; ask()
 * then turns each exchange into a CoachAttempt, and a judge decides whether it ends the request or
 * leads on. Cancelling comes from the parent scope or from the caller's stop token, and is checked
 * after each attempt before the judge sees it.
 */
#include "coach/backend/coach_request.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "coach/backend/realtime_coach_backend_auth.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/guidance/guidance_card.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};
constexpr std::size_t logged_characters = 512;

// The request as every address gets it
HttpRequest prepare(const CoachRequest& request, const std::string& token) {
    HttpRequest http{
        .method = "POST", .headers = {{"Authorization", "Bearer " + token}}, .limits = {.total = request.limit}};
    // Read from the payload, so send_coach_request() must have added the locale field before this
    // runs.
    if (request.tells_locale) http.headers.emplace_back("Accept-Language", payload_locale(request.payload));
    http.json(request.payload);
    return http;
}

CoachAttempt ask(const CoachServices& services, const Scope& scope, HttpRequest request, const std::string& token) {
    const Clock& clock = services.bridge.clock();
    CoachAttempt attempt{
        .url = request.url, .started_at_ms = clock.unix_ms_u64(), .payload_bytes = request.body.size()};
    // Notes the status as soon as the head is there. If the body then fails, the attempt has both
    // a successful status and an error, which judge_coach_attempt() tells apart from an address
    // that never answered.
    request.answered = [&](const HttpResponse& head) -> Result<> {
        attempt.status = head.status;
        return {};
    };
    auto response = services.backend.send(scope, std::move(request));
    // Measured before the error check, so failed attempts have a duration too.
    attempt.latency_ms = ms_since(attempt.started_at_ms, clock.unix_ms_u64());
    if (!response) {
        attempt.error = std::move(response).error();
        return attempt;
    }
    attempt.status = response->status;
    attempt.body = std::move(response->body);
    // What a server sends back of a request must not bring the token into the log.
    if (!attempt.is_successful()) attempt.body = replace_all(repair_utf8(attempt.body), token, "...");
    return attempt;
}

}

std::string_view CoachAttempt::logged_body() const { return first_characters(body, logged_characters); }

// All paths of one base come before the next base: bases A, B and paths /p, /q give A/p, A/q, B/p,
// B/q.
std::vector<std::string> coach_backend_urls(const settings::Settings& settings, const std::vector<std::string>& paths) {
    std::vector<std::string> urls;
    for (const std::string& base : settings::runtime_api_bases(settings))
        for (const std::string& path : paths) urls.push_back(base + path);
    return urls;
}

std::optional<Result<Json>> judge_coach_attempt(std::string_view name, const CoachAttempt& attempt) {
    // A successful status always ends the request, even with an unreadable body or bad JSON; the
    // next address is tried only after another status or none.
    if (attempt.is_successful()) return attempt.error ? std::unexpected(*attempt.error) : parse_json(attempt.body);
    // With status 0 the error is read without a check, so such an attempt must have one; ask()
    // sets it whenever sending fails.
    if (attempt.status != 0)
        log::warn(target, fmt::format("{} returned non-success", name),
                  {{"status", attempt.status},
                   {"url", attempt.url},
                   {"body", attempt.logged_body()},
                   {"payload_bytes", attempt.payload_bytes},
                   {"stage_latency_ms", attempt.latency_ms}});
    else
        log::warn(target, fmt::format("{} request failed", name),
                  {{"err", attempt.error->text()},
                   {"url", attempt.url},
                   {"payload_bytes", attempt.payload_bytes},
                   {"stage_latency_ms", attempt.latency_ms}});
    return {};
}

Result<Json> send_coach_request(const CoachServices& services, const Scope& parent, CoachRequest request) {
    Cancellable running(parent);
    // Declared after `running`, so it is destroyed first and can't cancel a dead object. If the
    // token has already been stopped, the callback runs right here, and the check below ends the
    // request before a token is fetched.
    const std::stop_callback forward(request.cancelled, [&] { running.cancel(); });
    const Scope& scope = running.scope();
    TRY(scope.check());

    if (request.tells_locale) request.payload = with_locale_field(services.settings, std::move(request.payload));
    const std::string token = TRY(resolve_backend_bearer_token(services.settings));
    const HttpRequest prepared = prepare(request, token);
    for (std::string& url : coach_backend_urls(services.settings, request.paths)) {
        if (request.before) TRY(request.before(url));
        // Each address gets its own copy, because ask() consumes the request and puts its own
        // callback into it.
        HttpRequest http = prepared;
        http.url = std::move(url);
        const CoachAttempt attempt = ask(services, scope, std::move(http), token);
        TRY(scope.check());  // what was ended on purpose is no failure of the backend
        auto outcome = request.judge ? request.judge(attempt) : judge_coach_attempt(request.name, attempt);
        // The outcome may be an error; that ends the request just as an answer does.
        if (outcome) return *std::move(outcome);
        // Reached only when the judge left the attempt open; the request then fails as unavailable
        // without a second address.
        if (request.only_first_address) break;
    }
    return fail("backend_unavailable");
}

}
