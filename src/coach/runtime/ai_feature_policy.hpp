#pragma once
#include <functional>
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// The backend's word on which coach features are on. Kept in the settings, so that the next start knows it at once;
// asked for at most every ten minutes, and only during a match.
class AiFeaturePolicy {
public:
    struct Observers {
        std::function<void()> companion_switched;
        // Until when the backend may advise a support on his decisions; 0: not at all
        std::function<void(std::uint64_t until_ms)> support_pilot;
    };
    AiFeaturePolicy(const CoachServices& services, Observers observers)
        : services_(services), observers_(std::move(observers)) {}

    void refresh_ai_feature_policy();

private:
    struct State {
        std::uint64_t refreshed_at_ms = 0;  // when the last fetch was started; 0: never
        bool in_flight = false;
    };
    void fetch(const Scope& scope);
    std::optional<Json> fetch_policy(const Scope& scope) const;
    std::optional<bool> fetch_support_pilot(const Scope& scope) const;
    void adopt(Json policy) const;

    const CoachServices& services_;
    Observers observers_;
    Guarded<State> state_;
};

}
