#pragma once
#include <functional>
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"
#include "platform/net/http.hpp"

namespace tarnivel::coach {

// The backend's word on which coach features are on. Kept in the settings, so that the next start knows it at once;
// asked for at most every ten minutes, and only during a match.
class AiFeaturePolicy {
public:
    AiFeaturePolicy(const CoachServices& services, std::function<void()> companion_switched)
        : services_(services), companion_switched_(std::move(companion_switched)) {}

    void refresh_ai_feature_policy();
    bool support_pilot_available() const;

private:
    struct State {
        std::uint64_t refreshed_at_ms = 0;  // when the last fetch was started; 0: never
        bool in_flight = false;
        std::uint64_t support_pilot_until_ms = 0;
    };
    void fetch(const Scope& scope);
    std::optional<Json> fetch_policy(const Scope& scope, const HttpRequest& prepared) const;
    std::optional<bool> fetch_support_pilot(const Scope& scope, HttpRequest request) const;
    void adopt(Json policy) const;

    const CoachServices& services_;
    std::function<void()> companion_switched_;
    Guarded<State> state_;
};

}
