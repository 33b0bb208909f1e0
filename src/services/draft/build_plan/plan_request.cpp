/*
 * Sends one request for a plan and turns whatever comes back into either the parsed JSON or one of
 * a few codes the session understands. The log gets a finer result than the caller, together with
 * the time taken. It asks once only; when to ask again is up to the session.
 */
#include "services/draft/build_plan/plan_request.hpp"
#include "base/core/log.hpp"
#include "base/core/words.hpp"

namespace tarnivel::draft {

namespace {

constexpr log::Target target{"build_plan_runtime"};
constexpr std::size_t longest_shadow = 1024;

// 408 and 429 may pass by themselves and count as "backend_unavailable", as does anything outside
// 400 to 499. So 404 gives "request_rejected" and 503 "backend_unavailable". The difference
// matters, since BuildPlanSession::fail stops on a rejection.
std::string_view code_of_status(int status) {
    if (status == 401 || status == 403) return "auth_required";
    const bool may_pass = status == 408 || status == 429;
    return status >= 400 && status < 500 && !may_pass ? "request_rejected" : "backend_unavailable";
}

struct Outcome {
    std::string_view result, code;  // for the log, and for the session
};
// An answer that is too large is an invalid plan to the session; only the log tells the two apart.
Outcome outcome_of(const Error& failure) {
    if (failure.cause() == backend::not_offered) return {backend::not_offered, backend::not_offered};
    if (failure.cause() == timed_out) return {"task_timeout", "backend_timeout"};
    if (failure.cause() == http_failure::too_large) return {"response_too_large", "invalid_plan_response"};
    return {"transport_error", "backend_unavailable"};
}

// Goes as a header, or not at all.
HttpHeaders shadow_headers(const Json& observation) {
    std::string text = observation.to_text();
    // Dropping the header doesn't stop the request, which then goes out without the observation.
    if (observation.is_null() || !is_ascii(text) || text.size() > longest_shadow) return {};
    return {{"X-Tarnivel-Build-Shadow", std::move(text)}};
}

}

Result<Json> request_build_plan(const Scope& scope, backend::Service& service, Json body) {
    const TimePoint began = scope.clock().now();
    const auto tell = [&](std::string_view result, const Json& status) {
        log::info(target, "overlay request diagnostic",
                  {{"endpoint", "build_plan"},
                   {"result", result},
                   {"status", status},
                   {"elapsed_ms", (scope.clock().now() - began) / 1ms}});
    };
    // Taken out before the body is moved into the request, so the observation travels as a header
    // and never as part of the body.
    const Json observation = std::as_const(body)["__shadowObservation"];
    body.erase("__shadowObservation");
    const auto answer = service.ask_once(scope, {.endpoint = backend::endpoint::build_plan,
                                                 .body = std::move(body),
                                                 .headers = shadow_headers(observation),
                                                 .limit = 5s,
                                                 .tells_language = true});
    if (answer.error) {
        const auto [result, code] = outcome_of(*answer.error);
        tell(result, nullptr);
        return fail(std::string(code));
    }
    if (!answer.is_successful()) {
        tell("http_status", answer.status);
        return fail(std::string(code_of_status(answer.status)));
    }
    auto plan = answer.json();
    // JSON that isn't an object is noted in the log but still handed on; whether it is a plan is
    // for is_valid_plan to judge.
    tell(!plan ? "invalid_json" : plan->is_object() ? "parsed_object" : "unexpected_json_type", answer.status);
    if (!plan) return fail("invalid_plan_response");
    return *std::move(plan);
}

}
