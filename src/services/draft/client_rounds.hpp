#pragma once
#include <memory>
#include "services/bridge/match_beat.hpp"
#include "services/lcu/client_link.hpp"

namespace tarnivel::draft {

// The beat of a loop that follows the League client. While there is neither a client nor a match, it rests until a
// client comes.
class ClientRounds {
public:
    ClientRounds(lcu::ClientLink& link, Duration period);

    // False when the scope has ended. Who has nothing to do in the lobby may rest there.
    enum class Lobby : bool { rests, goes_on };
    bool wait(const Scope& scope, Lobby lobby = Lobby::rests);

private:
    bool is_followed() const;

    const bridge::BridgeState& bridge_;
    const Duration period_;
    bridge::MatchBeat beat_;
    const std::shared_ptr<Signal> client_came_ = std::make_shared<Signal>();
    bool followed_ = true;  // until a round has seen that all is over
};

}
