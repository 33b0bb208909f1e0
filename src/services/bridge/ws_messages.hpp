#pragma once
#include <string_view>
#include "services/bridge/bridge_state.hpp"

// What native code tells the local WebSocket clients. A message is written once and shared by all queues; nobody waits
// for a slow client.
namespace tarnivel::bridge {

struct WsMessage {
    std::string type;  // upper snake case
    Json data;
    std::string text() const;  // {"type":...,"data":...} in this order
};

WsMessage status_message(bool connected);
WsMessage lcu_diagnostic_message(Json diagnostic);
WsMessage shortcuts_sync_message(Json shortcuts);

std::uint64_t register_ws_client(BridgeState& state, WsClient client);
void unregister_ws_client(BridgeState& state, std::uint64_t id);

void broadcast(BridgeState& state, const WsMessage& message);
void broadcast_envelope(BridgeState& state, std::string_view type, Json data);
void broadcast_to_authenticated(BridgeState& state, const WsMessage& message);

}
