/*
 * Fetches two independent answers from the backend, the feature policy and the support pilot, in
 * one background task. A refresh marks the shared state and starts the task; the task stores and
 * announces a changed policy, then passes the pilot's deadline to its observer. The guarded state
 * holds just the marks that keep fetches apart, while the policy itself lives in the settings.
 */
#include "coach/runtime/ai_feature_policy.hpp"
#include "base/core/log.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/runtime_features.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};
constexpr std::string_view policy_key = "aiFeaturePolicy";
constexpr std::uint64_t refresh_every_ms = 600'000;
// Longer than the refresh interval, so an answer renewed after ten minutes extends the pilot
// before its fifteen run out.
constexpr std::uint64_t pilot_holds_ms = 900'000;

// The two switches default differently: a missing "enabled" counts as on, a missing
// "mayhemCompanionV2" as off. An empty policy therefore gives false.
bool mayhem_companion_on(const Json& policy) {
    return policy["enabled"].as_bool() != false && policy["mayhemCompanionV2"].as_bool() == true;
}

}

void AiFeaturePolicy::refresh_ai_feature_policy() {
    const std::uint64_t now = services_.bridge.clock().unix_ms_u64();
    {
        auto state = state_.lock();
        const bool recent = state->refreshed_at_ms != 0 && !has_passed(state->refreshed_at_ms, now, refresh_every_ms);
        if (state->in_flight || recent) return;
        // Both marks are set under the lock that checked them, so two callers can't start a fetch
        // together. The time is that of the start, so a failed fetch also waits out the interval.
        state->refreshed_at_ms = now;
        state->in_flight = true;
    }
    // The task refers to this object, which must outlive it.
    services_.tasks.start("ai feature policy", [this](Scope& scope) { fetch(scope); });
}

void AiFeaturePolicy::fetch(const Scope& scope) {
    // Clears the mark on the early return below as well; left set, it would block later refreshes.
    const AtExit ended([&] { state_.lock()->in_flight = false; });
    if (auto policy = fetch_policy(scope)) adopt(std::move(*policy));
    const auto pilot = fetch_support_pilot(scope);
    if (!pilot) return;  // nothing new is known
    // A known "no" sends 0 and ends the pilot at once, whereas an unknown answer has returned
    // above and leaves the earlier deadline standing.
    observers_.support_pilot(*pilot ? services_.bridge.clock().unix_ms_u64() + pilot_holds_ms : 0);
}

std::optional<Json> AiFeaturePolicy::fetch_policy(const Scope& scope) const {
    // Anything but an object would switch every feature back on.
    const auto judge = [](const backend::Attempt& attempt) -> std::optional<Result<Json>> {
        auto policy = attempt.json();
        return policy && policy->is_object() ? std::optional(std::move(policy)) : std::nullopt;
    };
    auto policy = services_.backend.ask(scope, {.endpoint = backend::endpoint::feature_policy,
                                                .limit = 2500ms,
                                                .token = backend::Token::if_signed_in,
                                                .addresses = backend::Addresses::of_session,
                                                .judge = judge});
    return policy ? std::optional(*std::move(policy)) : std::nullopt;
}

std::optional<bool> AiFeaturePolicy::fetch_support_pilot(const Scope& scope) const {
    const auto answer = services_.backend
                            .ask_once(scope, {.endpoint = backend::endpoint::tip_capabilities,
                                              .limit = 2s,
                                              .token = backend::Token::if_signed_in,
                                              .addresses = backend::Addresses::of_session})
                            .json();
    // Without JSON the answer is unknown, not off. JSON that lacks either field below is a
    // definite no.
    if (!answer) return {};
    return answer->at_pointer("/supportDecisionPilot/enabled").as_bool() == true &&
           answer->at_pointer("/supportDecisionPilot/capability").as_text() == "support_decision_pilot_v1";
}

void AiFeaturePolicy::adopt(Json policy) const {
    const auto stored = services_.settings.read_setting_value(policy_key);
    // Compared in normalized form, so a difference that normalizing removes causes neither a write
    // nor an event.
    if (stored && normalize_ai_feature_policy(*stored) == normalize_ai_feature_policy(policy)) return;

    const bool companion_changed = mayhem_companion_on(*stored) != mayhem_companion_on(policy);
    // Stored before anyone is told: if writing fails, neither the observers nor the pages hear of
    // a policy that the settings don't hold.
    if (auto written = services_.settings.store_setting_value(policy_key, policy); !written) {
        log::warn(target, "failed to persist ai feature policy cache", {{"err", written.error().text()}});
        return;
    }
    if (companion_changed) {
        observers_.companion_switched();
        bridge::emit_to_all(services_.application, "update-visuals",
                            settings::resolve_visual_config(services_.settings));
    }
    // Pages get the policy as it was fetched, not its normalized form. It is moved away here, so
    // this has to stay the last use.
    bridge::emit_to_all(services_.application, "ai-feature-policy-updated", std::move(policy));
}

}
