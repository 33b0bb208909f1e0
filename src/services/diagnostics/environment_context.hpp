#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"
#include "base/game/game_phase.hpp"
#include "services/diagnostics/snapshots.hpp"

// What often explains trouble with connections: whether there are proxies, never which, and what the League client did
namespace tarnivel::diagnostics {

class ProxyContext {
public:
    void observe(const SamplingMoment& moment);  // looks again after a minute
    const Json& snapshot() const { return record_; }

private:
    std::optional<TimePoint> looked_at_;
    Json record_;
};

class GameflowObservations {
public:
    void observe(const SamplingMoment& moment);
    Json snapshot() const;

private:
    struct Observation {
        GamePhase phase{};
        std::uint64_t at_ms = 0;
    };
    std::deque<Observation> recent_;
    std::uint64_t evicted_ = 0;
};

// What may be kept of "proxyContext" and "gameflowObservations". What was reduced once stays as it is.
Json compact_environment_section(std::string_view section, const Json& value);

}
