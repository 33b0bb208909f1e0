#pragma once
#include <string>
#include "services/companion/gateway_outcome.hpp"
#include "services/companion/transport_context.hpp"
#include "services/companion/turn_trace.hpp"

// The companion's conversation with the user, as this machine sees it.
namespace tarnivel::companion {

struct SessionState {
    explicit SessionState(std::uint64_t now_ms);

    SessionPhase phase = SessionPhase::idle;
    std::string persona = "viviro";  // as whom it speaks
    bool queue_waiting = false;
    bool reply_active = false;  // it is being given
    GatewayOutcome gateway;
    TurnTrace turn;
    TransportContext transport;
    LastChange last_change;

    void set_phase(SessionPhase next, Change change);
    void set_persona(std::string_view slot, std::uint64_t now_ms);  // a blank one changes nothing

    // What pages and workers report. A code of the gateway in it tells whether the user waits in its queue.
    void patch_transport(const Json& patch, std::uint64_t now_ms);

    // What the service says of the conversation. False when that can't be read, and then nothing changes.
    bool apply_gateway_outcome(const Json& document, std::uint64_t now_ms);

    // Ends the reply that is being given, as the companion may not speak now. False when there is none.
    bool suppress_reply(std::string_view reason, std::uint64_t now_ms);

    Json to_json() const;
};

}
