#pragma once
#include <string>
#include <string_view>
#include "base/core/result.hpp"
#include "services/lcu/client_link.hpp"

// The League client tells every change of its resources on a WebSocket.
namespace tarnivel::lcu {

struct WampEvent {
    std::string uri;        // the resource; empty when it isn't a text
    std::string eventType;  // "Create", "Update" or "Delete"
    Json data;
};

// A frame without an event: the array that it holds, or none when it isn't one. The client's first answers are such.
struct RejectedFrame {
    std::optional<Json> array;
};
std::expected<WampEvent, RejectedFrame> parse_wamp_event(std::string_view text);

// Listens to one client, and connects again whenever that fails, until it is told to stop.
void supervise_lcu_ws_session(ClientLink& link, const Scope& scope, const LcuConnection& connection);

}
