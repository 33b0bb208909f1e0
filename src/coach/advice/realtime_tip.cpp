#include "coach/advice/realtime_tip.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/advice/strategic_payload.hpp"
#include "coach/advice/tip_payload.hpp"
#include "coach/backend/sidecar_observation.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/guidance/guidance_card.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

// What the answer is worth: a tip, or null for none. One without anything to show leads to the next address.
std::optional<Result<Json>> judge(const backend::Attempt& attempt, const std::string& trigger, std::uint64_t now_ms) {
    if (attempt.status == 0) {
        log::warn(target, "realtime tip request failed",
                  {{"err", attempt.error->text()}, {"url", attempt.url}, {"trigger", trigger}});
        return {};
    }
    if (!attempt.is_successful()) {
        log::warn(
            target, "realtime tip returned non-success",
            {{"status", attempt.status}, {"url", attempt.url}, {"trigger", trigger}, {"code", attempt.refusal_code()}});
        return {};
    }
    log::info(target, "realtime tip backend status received",
              {{"status", attempt.status}, {"url", attempt.url}, {"trigger", trigger}});
    if (attempt.error) return std::unexpected(*attempt.error);

    auto tip = build_realtime_tip_payload(repair_utf8(attempt.body), trigger, now_ms);
    if (!tip) {
        log::debug(target, "realtime tip response parsed without displayable payload", {{"trigger", trigger}});
        return {};
    }
    if (!should_display_tip(*tip)) {
        log::info(
            target, "realtime tip suppressed by backend",
            {{"trigger", trigger}, {"reason", json_first_string(*tip, {"suppressedReason", "suppressed_reason"})}});
        return Json();
    }
    log::info(target, "realtime tip displayable payload received",
              {{"trigger", trigger}, {"priority_key", json_first_string(*tip, {"priorityKey", "priority_key"})}});
    return *std::move(tip);
}

}

Result<Json> request_realtime_tip(const CoachServices& services, const Scope& scope, Json payload,
                                  const std::string& trigger, std::stop_token cancelled) {
    if (ostrel_payload_block(services)["availability"]["status"].as_text() != "ready") strip_visual_evidence(payload);
    payload = with_locale_field(services.settings, std::move(payload));
    const RealtimeTipSizes sizes = realtime_tip_payload_sizes(payload);
    const Json game_time = std::as_const(payload)["game_time"];
    const bool has_policy = std::as_const(payload)["livePolicyContext"].is_object();
    const auto tell_of_request = [&](const std::string& url) -> Result<> {
        log::info(target, "realtime tip request sent",
                  {{"url", url},
                   {"trigger", trigger},
                   {"game_time", game_time},
                   {"live_policy_context_is_object", has_policy},
                   {"payload_bytes", sizes.payload},
                   {"context_bytes", sizes.context},
                   {"live_policy_context_bytes", sizes.live_policy_context}});
        return {};
    };
    return services.backend.ask(scope, {.endpoint = backend::endpoint::realtime_tip,
                                        .body = std::move(payload),
                                        .limit = 5s,
                                        .cancelled = std::move(cancelled),
                                        .tells_language = true,
                                        .before = tell_of_request,
                                        .judge = [&](const backend::Attempt& attempt) {
                                            return judge(attempt, trigger, services.bridge.clock().unix_ms_u64());
                                        }});
}

}
