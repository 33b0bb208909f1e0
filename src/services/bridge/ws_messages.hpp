#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include "base/core/json.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/service_context.hpp"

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

// One local WebSocket client: its outgoing queue's sending end. False from `send` means that the connection is gone.
struct WsClient {
    std::function<bool(std::shared_ptr<const std::string>)> send;
    bool authenticated = false;
};

// An area of the bridge's state
struct WsClients {
    std::unordered_map<std::uint64_t, WsClient> connected;
    std::uint64_t next_id = 1;
    Json shortcuts = Json::object();  // as new clients are told
};

std::uint64_t register_ws_client(BridgeState& state, WsClient client);
void unregister_ws_client(BridgeState& state, std::uint64_t id);

void broadcast(BridgeState& state, const WsMessage& message);
void broadcast_envelope(BridgeState& state, std::string_view type, Json data);
// All windows, and under the same name in upper snake case all clients: "quest-progress-toast" is their
// "QUEST_PROGRESS_TOAST".
void tell_everyone(const ServiceContext& context, std::string_view channel, const Json& argument);
void broadcast_to_authenticated(BridgeState& state, const WsMessage& message);

}
