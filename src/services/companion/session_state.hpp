#pragma once
#include <string>
#include "services/companion/gateway_outcome.hpp"
#include "services/companion/model_lane.hpp"
#include "services/companion/provider_policy.hpp"
#include "services/companion/reply_state.hpp"
#include "services/companion/transport_context.hpp"
#include "services/companion/turn_trace.hpp"

// The companion's conversation with the user, as this machine sees it.
namespace tarnivel::companion {

struct SessionState {
    explicit SessionState(std::uint64_t now_ms);

    SessionPhase phase = SessionPhase::idle;
    std::string id;                  // the service's
    std::string persona = "viviro";  // as whom it speaks
    bool queue_waiting = false;
    bool main_screen_streaming = false, second_window_active = false;
    bool reply_active = false;  // it is being given
    ReplyState reply;
    GatewayOutcome gateway;
    ModelLane model_lane;
    TurnTrace turn;
    ProviderPolicy provider_policy;
    TransportContext transport;
    LastChange last_change;

    void set_phase(SessionPhase next, Change change);
    void set_persona(std::string_view slot, std::uint64_t now_ms);  // a blank one changes nothing

    // What pages and workers report. A code of the gateway in it tells whether the user waits in its queue.
    void patch_transport(const Json& patch, std::uint64_t now_ms);

    // What the service says of the conversation. False when that can't be read, and then nothing changes.
    bool apply_gateway_outcome(const Json& document, std::uint64_t now_ms);

    void follow_turn();  // after its trace

    // What happens to a reply; false when it doesn't concern the last one. Without an id any is meant.
    bool apply_reply(const Json& document, std::uint64_t now_ms);
    bool interrupt_reply(std::string_view reply_id, Change change);
    bool finish_reply_playback(std::string_view reply_id, Change change);
    bool suppress_reply(Change change);  // as the companion may not speak now
    ReplyState::PersonaEnd end_persona_session(std::string_view session, std::string_view reply_id, Change change);

    Json to_json() const;

private:
    void follow_reply_end();
};

}
