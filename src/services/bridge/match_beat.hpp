#pragma once
#include "base/core/async.hpp"
#include "services/bridge/bridge_state.hpp"

namespace tarnivel::bridge {

// The beat of a loop that has work only around a match. In the lobby, and while there is no client, it rests until the
// phase changes; what else it must notice there may take as long as the rest.
class MatchBeat {
public:
    MatchBeat(BridgeState& state, Duration pause, Duration rest = std::chrono::seconds(3));

    bool wait(const Scope& scope);  // false when the scope has ended
    bool wait(const Scope& scope, Duration pause);

private:
    BridgeState& state_;
    const Duration pause_, rest_;
    Latest<GamePhase>::Reader phases_;
};

}
