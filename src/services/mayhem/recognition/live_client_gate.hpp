#pragma once
#include "services/live_client/recording_live_client.hpp"

namespace tarnivel::mayhem {

// Keeps the recognition waiting while a match loads: until the game answers, or for three minutes at most.
class LiveClientGate {
public:
    LiveClientGate(const bridge::BridgeState& state, live_client::LiveClientPoll& game) : state_(state), game_(game) {}

    bool is_open(const Scope& scope, std::uint64_t generation);  // may ask the game
    void reset() { waiting_.reset(); }

private:
    struct Waiting {
        std::uint64_t generation = 0;
        live_client::LiveMatchIdentity match;
        TimePoint since;
        std::optional<TimePoint> asked_at;
        bool open = false;
    };

    const bridge::BridgeState& state_;
    live_client::LiveClientPoll& game_;
    std::optional<Waiting> waiting_;
};

}
