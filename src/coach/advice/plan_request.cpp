#include "coach/advice/plan_request.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/runtime_features.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

bool is_plan_usable(const Json& answer) {
    return answer["opening_brief_available"].as_bool().value_or(!answer["opening_brief"].is_null());
}

// What an answer says of itself, for the log and for whoever has to know why there is no plan
struct PlanStatus {
    std::string_view status, reason;

    explicit PlanStatus(const Json& answer)
        : status(answer["opening_brief_status"].as_text().value_or(text_of(answer["generation_mode"]))),
          reason(answer["ai_unavailable_reason"].as_text().value_or(
              answer["ai_status"]["reason"].as_text().value_or(text_of(answer["aiStatus"]["reason"])))) {}

    // Somebody has switched plans off: asking again changes nothing.
    bool is_switched_off() const {
        return status == "disabled_by_admin" || reason.starts_with("admin_feature_disabled:") ||
               reason.starts_with("admin_global_disabled:");
    }
};

class PlanExchange {
public:
    PlanExchange(const CoachServices& services, const PlanPhase& plan, const Json& payload)
        : services_(services),
          phase_(plan.phase),
          role_(text_of(payload["userRole"])),
          generation_phase_(payload["context"]["mainline_phase"].as_text().value_or(plan.phase)),
          payload_bytes_(json_text_size(payload)) {}

    PlanReply run(const Scope& scope, Json payload) {
        backend::Question question{.endpoint = backend::endpoint::mainline,
                                   .body = std::move(payload),
                                   .limit = 180s,
                                   .tells_language = true,
                                   .before = [this](const std::string& url) -> Result<> {
                                       log::info(target, "mainline update request sent",
                                                 {{"url", url},
                                                  {"phase", phase_},
                                                  {"role", role_},
                                                  {"generation_phase", generation_phase_},
                                                  {"payload_bytes", payload_bytes_}});
                                       return {};
                                   },
                                   .judge = [this](const backend::Attempt& attempt) { return judge(attempt); }};
        reply_.answer = services_.backend.ask(scope, std::move(question));
        if (!reply_.answer && reply_.answer.error().cause() == backend::unavailable && reply_.blocked_until_ms == 0)
            log::warn(target, "mainline update failed across all candidate endpoints", {{"phase", phase_}});
        return std::move(reply_);
    }

private:
    std::optional<Result<Json>> judge(const backend::Attempt& attempt) {
        if (attempt.status == 0) {
            log::warn(target, "mainline update request failed",
                      {{"err", attempt.error->text()},
                       {"url", attempt.url},
                       {"phase", phase_},
                       {"role", role_},
                       {"generation_phase", generation_phase_},
                       {"payload_bytes", payload_bytes_},
                       {"stage_latency_ms", attempt.latency_ms}});
            return {};
        }
        if (!attempt.is_successful()) return refuse(attempt);
        if (attempt.error) return std::unexpected(*attempt.error);
        auto answer = parse_json(attempt.body);
        if (!answer) return answer;
        reply_.timing = {.request_started_ms = attempt.started_at_ms,
                         .response_received_ms = services_.bridge.clock().unix_ms_u64()};
        return take(*std::move(answer), attempt);
    }

    Result<Json> refuse(const backend::Attempt& attempt) {
        log::warn(target, "mainline update returned non-success",
                  {{"status", attempt.status},
                   {"url", attempt.url},
                   {"phase", phase_},
                   {"role", role_},
                   {"generation_phase", generation_phase_},
                   {"payload_bytes", payload_bytes_},
                   {"stage_latency_ms", attempt.latency_ms},
                   {"code", attempt.refusal_code()}});
        const bool is_rejected = attempt.status == 401 || attempt.status == 403;
        reply_.blocked_until_ms =
            is_rejected ? blocked_for_good : services_.bridge.clock().unix_ms_u64() + blocked_for_ms;
        return fail(is_rejected ? "auth_required" : "backend_unavailable");
    }

    std::optional<Result<Json>> take(Json answer, const backend::Attempt& attempt) {
        const PlanStatus status(answer);
        const bool is_usable = is_plan_usable(answer);
        log::info(target, "mainline update response received",
                  {{"phase", phase_},
                   {"url", attempt.url},
                   {"opening_brief_available", is_usable},
                   {"opening_brief_status", status.status},
                   {"ai_unavailable_reason", status.reason},
                   {"payload_bytes", payload_bytes_},
                   {"stage_latency_ms", attempt.latency_ms}});
        if (is_usable) return answer;
        if (!status.is_switched_off()) {
            log::warn(
                target, "mainline update unavailable; trying next endpoint",
                {{"phase", phase_}, {"opening_brief_status", status.status}, {"ai_unavailable_reason", status.reason}});
            return {};
        }
        log::info(
            target, "mainline update disabled by admin policy; suppressing retries for match",
            {{"phase", phase_}, {"opening_brief_status", status.status}, {"ai_unavailable_reason", status.reason}});
        reply_.blocked_until_ms = blocked_for_good;
        return Json();
    }

    const CoachServices& services_;
    const std::string phase_, role_, generation_phase_;
    const std::size_t payload_bytes_;
    PlanReply reply_;
};

}

PlanReply request_plan(const CoachServices& services, const Scope& scope, const PlanPhase& plan, Json payload) {
    payload = with_locale_field(services.settings, std::move(payload));
    return PlanExchange(services, plan, payload).run(scope, std::move(payload));
}

}
