#pragma once
#include "services/backend/service.hpp"
#include "services/settings/account_scope.hpp"

// Tells the service how training goes, in events of a fixed form
namespace tarnivel::telemetry {

inline constexpr std::string_view match_coverage_event = "training_match_coverage_v1",
                                  match_decision_event = "training_match_decision_v1";

// Nothing else may be in them.
bool is_training_event(std::string_view schema, const Json& payload);

class TrainingEvents {
public:
    TrainingEvents(backend::Service& service, const settings::Settings& settings)
        : service_(service), settings_(settings) {}

    // True once the service has taken it. Only for who is still signed in and allows telemetry.
    bool send(const Scope& scope, const settings::AccountScope& player, std::string_view schema, Json payload);
    bool may_send(const settings::AccountScope& player, const Clock& clock) const;

private:
    // A sign-in that the service has refused is left alone for an hour.
    struct Refusal {
        std::uint64_t token_hash = 0;
        TimePoint at;
    };
    backend::Service& service_;
    const settings::Settings& settings_;
    Guarded<std::optional<Refusal>> refusal_;
};

}
