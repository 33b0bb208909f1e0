#include "services/draft/build_plan/plan_request.hpp"
#include "base/core/log.hpp"
#include "base/core/words.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::draft {

namespace {

constexpr log::Target target{"build_plan_runtime"};
constexpr Duration answer_within = 5s;
// The client's own limit comes later: then the scope's end is known for what it is.
constexpr HttpLimits limits{.total = 2 * answer_within, .body = 1 << 20};
constexpr std::size_t longest_shadow = 1024;

std::string_view code_of_status(int status) {
    if (status == 401 || status == 403) return "auth_required";
    const bool may_pass = status == 408 || status == 429;
    return status >= 400 && status < 500 && !may_pass ? "request_rejected" : "backend_unavailable";
}

struct Outcome {
    std::string_view result, code;  // for the log, and for the session
};
Outcome outcome_of(const Error& failure) {
    if (failure.cause() == timed_out) return {"task_timeout", "backend_timeout"};
    if (failure.cause() == http_failure::too_large) return {"response_too_large", "invalid_plan_response"};
    return {"transport_error", "backend_unavailable"};
}

// Goes as a header, or not at all.
void add_shadow(HttpRequest& request, const Json& observation) {
    std::string text = observation.to_text();
    if (!observation.is_null() && is_ascii(text) && text.size() <= longest_shadow)
        request.headers.emplace_back("X-Tarnivel-Build-Shadow", std::move(text));
}

}

Result<Json> request_build_plan(const Scope& scope, HttpClient& http, const BuildPlanClient& client, Json body) {
    const TimePoint began = scope.clock().now();
    const auto tell = [&](std::string_view result, const Json& status) {
        log::info(target, "overlay request diagnostic",
                  {{"endpoint", "build_plan"},
                   {"result", result},
                   {"status", status},
                   {"elapsed_ms", (scope.clock().now() - began) / 1ms}});
    };
    const Json observation = std::as_const(body)["__shadowObservation"];
    body.erase("__shadowObservation");
    HttpRequest request{
        .method = "POST",
        .url = settings::trim_base_url(client.api_base) + "/api/coach/build-plan",
        .headers = {{"Authorization", "Bearer " + client.token},
                    {"Accept-Language", std::string(std::as_const(body)["locale"].as_text().value_or("zh-CN"))}},
        .limits = limits};
    add_shadow(request, observation);
    request.json(body);

    const auto response = http.send(scope.within(answer_within), std::move(request));
    if (!response) {
        const auto [result, code] = outcome_of(response.error());
        tell(result, nullptr);
        return fail(std::string(code));
    }
    if (!response->ok()) {
        tell("http_status", response->status);
        return fail(std::string(code_of_status(response->status)));
    }
    auto plan = parse_json(response->body);
    tell(!plan ? "invalid_json" : plan->is_object() ? "parsed_object" : "unexpected_json_type", response->status);
    if (!plan) return fail("invalid_plan_response");
    return *std::move(plan);
}

}
