#pragma once
#include <string>
#include "services/companion/record_change.hpp"
#include "services/companion/transport_context.hpp"

// The companion's conversation with the user, as this machine sees it.
namespace tarnivel::companion {

enum class SessionPhase { idle, queueing, streaming, listening, replying, suspended, ended };
std::string_view to_text(SessionPhase phase);

struct SessionState {
    explicit SessionState(std::uint64_t now_ms) : transport(now_ms), last_change{.at_ms = now_ms} {}

    SessionPhase phase = SessionPhase::idle;
    std::string persona = "viviro";  // as whom it speaks
    bool queue_waiting = false;
    TransportContext transport;
    LastChange last_change;

    void set_phase(SessionPhase next, Change change);
    void set_persona(std::string_view slot, std::uint64_t now_ms);  // a blank one changes nothing

    // What pages and workers report. A code of the gateway in it tells whether the user waits in its queue.
    void patch_transport(const Json& patch, std::uint64_t now_ms);

    Json to_json() const;
};

}
