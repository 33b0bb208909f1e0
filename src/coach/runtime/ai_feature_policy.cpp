#include "coach/runtime/ai_feature_policy.hpp"
#include "base/core/log.hpp"
#include "coach/context/runtime_features.hpp"
#include "platform/net/http.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/release_channel.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};
constexpr std::string_view policy_key = "aiFeaturePolicy";
constexpr std::uint64_t refresh_every_ms = 600'000;
constexpr std::uint64_t pilot_holds_ms = 900'000;

bool mayhem_companion_on(const Json& policy) {
    return policy["enabled"].as_bool() != false && policy["mayhemCompanionV2"].as_bool() == true;
}

}

void AiFeaturePolicy::refresh_ai_feature_policy() {
    const std::uint64_t now = services_.bridge.clock().unix_ms_u64();
    {
        auto state = state_.lock();
        // A clock that went back counts as no time at all.
        const bool recent = state->refreshed_at_ms != 0 &&
                            (now < state->refreshed_at_ms || now - state->refreshed_at_ms < refresh_every_ms);
        if (state->in_flight || recent) return;
        state->refreshed_at_ms = now;
        state->in_flight = true;
    }
    services_.tasks.start("ai feature policy", [this](Scope& scope) { fetch(scope); });
}

void AiFeaturePolicy::fetch(const Scope& scope) {
    const AtExit ended([&] { state_.lock()->in_flight = false; });
    HttpRequest request;
    if (auto token = settings::runtime_auth_token(services_.settings))
        request.headers.emplace_back("Authorization", "Bearer " + *token);
    if (auto policy = fetch_policy(scope, request)) adopt(std::move(*policy));

    const auto pilot = fetch_support_pilot(scope, std::move(request));
    if (!pilot) return;  // nothing new is known
    observers_.support_pilot(*pilot ? services_.bridge.clock().unix_ms_u64() + pilot_holds_ms : 0);
}

std::optional<Json> AiFeaturePolicy::fetch_policy(const Scope& scope, const HttpRequest& prepared) const {
    for (const std::string& base : settings::candidate_api_bases(Json(), services_.settings)) {
        HttpRequest request = prepared;
        request.url = base + "/api/ai-feature-policy";
        request.limits.total = 2500ms;
        auto policy = services_.backend.get_json(scope, std::move(request));
        // Anything but an object would switch every feature back on.
        if (policy && policy->is_object()) return std::move(*policy);
        if (scope.stopping()) break;
    }
    return {};
}

std::optional<bool> AiFeaturePolicy::fetch_support_pilot(const Scope& scope, HttpRequest request) const {
    const auto bases = settings::candidate_api_bases(Json(), services_.settings);
    if (bases.empty()) return {};
    request.url = bases.front() + "/api/coach/strategic-tip/capabilities";
    request.limits.total = 2s;
    auto answer = services_.backend.get_json(scope, std::move(request));
    if (!answer) return {};
    return answer->at_pointer("/supportDecisionPilot/enabled").as_bool() == true &&
           answer->at_pointer("/supportDecisionPilot/capability").as_text() == "support_decision_pilot_v1";
}

void AiFeaturePolicy::adopt(Json policy) const {
    const auto stored = services_.settings.read_setting_value(policy_key);
    if (stored && normalize_ai_feature_policy(*stored) == normalize_ai_feature_policy(policy)) return;

    const bool companion_changed = mayhem_companion_on(*stored) != mayhem_companion_on(policy);
    if (auto written = services_.settings.store_setting_value(policy_key, policy); !written) {
        log::warn(target, "failed to persist ai feature policy cache", {{"err", written.error().text()}});
        return;
    }
    if (companion_changed) {
        observers_.companion_switched();
        bridge::emit_to_all(services_.application, "update-visuals",
                            settings::resolve_visual_config(services_.settings));
    }
    bridge::emit_to_all(services_.application, "ai-feature-policy-updated", std::move(policy));
}

}
