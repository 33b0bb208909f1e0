/*
 * Sends a question to the service and turns the outcome into a JSON document. A fitting plan comes
 * back as the service wrote it. Refusals become a questionFailure, while a lacking endpoint, a
 * status of 0 or an unfit reply becomes a plan of the family service_unavailable, so the caller
 * has no separate error to handle.
 */
#include "coach/runtime/questions/plan_exchange.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/backend/service.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view service_unavailable = "service_unavailable";

Json failed(std::string_view reason) { return Json::object({{"questionFailure", reason}}); }

bool is_plan_for(const Json& answer, const Json& request) {
    // Both ids must be texts before they are compared, or an id absent on both sides could count
    // as equal.
    return one_of(answer["schemaVersion"], {"live_question_plan_v1", "live_question_plan_v2"}) &&
           answer["requestId"].is_text() && answer["requestId"] == request["requestId"] &&
           answer["snapshotId"].is_text() && answer["snapshotId"] == request["snapshotId"];
}

}

Json request_question_plan(const CoachServices& services, const Scope& scope, Json request) {
    const Json no_plan = Json::object({{"plan", Json::object({{"family", service_unavailable}})}});
    if (services.backend.lacks(backend::endpoint::question_plan)) return no_plan;
    // The body is a copy, since is_plan_for needs the request again to check the reply.
    const auto attempt = services.backend.ask_once(
        scope, {.endpoint = backend::endpoint::question_plan,
                .body = request,
                .headers = {{"X-Client-Version", std::string(program_version)},
                            {"Accept-Language", std::string(settings::client_locale_from_settings(services.settings))}},
                .limit = 4s,
                .insists = true});
    if (attempt.status == 0) return no_plan;
    if (attempt.status == 422) return failed("live_client_unavailable");
    if (attempt.status == 429) return failed("question_busy");
    if (!attempt.is_successful()) return failed(service_unavailable);
    auto plan = attempt.json();
    return plan && is_plan_for(*plan, request) ? *std::move(plan) : no_plan;
}

}
