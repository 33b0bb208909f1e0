#pragma once
#include <memory>
#include "services/lcu/client_link.hpp"

namespace tarnivel::draft {

// The beat of a loop that follows the League client. While there is neither a client nor a match, it rests until a
// client comes.
class ClientRounds {
public:
    ClientRounds(lcu::ClientLink& link, Duration period);

    bool wait(const Scope& scope);  // false when the scope has ended

private:
    bool is_followed() const;

    const bridge::BridgeState& bridge_;
    const Duration period_;
    const std::shared_ptr<Signal> client_came_ = std::make_shared<Signal>();
    bool followed_ = true;  // until a round has seen that all is over
};

}
