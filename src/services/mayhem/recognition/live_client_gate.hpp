#pragma once
#include "services/live_client/recording_live_client.hpp"

namespace tarnivel::mayhem {

// Where that stands, for support: an area of the bridge's state
struct LiveClientGateState {
    std::string_view status = "idle";  // "waiting", "ready", "timeout"
    std::uint64_t waited_ms = 0;
};
Json live_client_gate_snapshot(const bridge::BridgeState& state);

// Keeps the recognition waiting while a match loads: until the game answers, or for three minutes at most.
class LiveClientGate {
public:
    LiveClientGate(bridge::BridgeState& state, live_client::LiveClientPoll& game) : state_(state), game_(game) {}

    bool is_open(const Scope& scope, std::uint64_t generation);  // may ask the game
    void reset();

private:
    struct Waiting {
        std::uint64_t generation = 0;
        live_client::LiveMatchIdentity match;
        TimePoint since;
        std::optional<TimePoint> asked_at;
        bool open = false;
    };

    void tell(std::string_view status, Duration waited);

    bridge::BridgeState& state_;
    live_client::LiveClientPoll& game_;
    std::optional<Waiting> waiting_;
};

}
