/*
 * Turns messages into JSON text and puts them into the outgoing queues of the registered clients.
 * Every broadcast ends in `queue_for_clients`, which works under the lock of the `WsClients` area,
 * as registering and unregistering do.
 */
#include "services/bridge/ws_messages.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge.hpp"

namespace tarnivel::bridge {

namespace {

// A client whose connection is gone leaves the registry here, when its own task couldn't remove it.
void queue_for_clients(BridgeState& state, std::string text, bool only_authenticated) {
    const auto shared = std::make_shared<const std::string>(std::move(text));
    const auto clients = state.area<WsClients>().lock();
    // The lock is held during each `send`, so one that waited would also hold up registration. A
    // client that is skipped for lack of authentication stays registered, even if its connection
    // is gone.
    std::erase_if(clients->connected, [&](const auto& entry) {
        const WsClient& client = entry.second;
        if (only_authenticated && !client.authenticated) return false;
        return !client.send(shared);
    });
}

}

std::string WsMessage::text() const {
    return JsonWriter().object().member("type", type).member("data", data).end().text();
}

WsMessage status_message(bool connected) { return {"STATUS", connected ? "connected" : "waiting"}; }
WsMessage lcu_diagnostic_message(Json diagnostic) { return {"LCU_DIAGNOSTIC", std::move(diagnostic)}; }
WsMessage shortcuts_sync_message(Json shortcuts) { return {"SHORTCUTS_SYNC", std::move(shortcuts)}; }

// Ids only count up and aren't given out again, so a late `unregister_ws_client` can't hit a newer
// client.
std::uint64_t register_ws_client(BridgeState& state, WsClient client) {
    const auto clients = state.area<WsClients>().lock();
    const std::uint64_t id = clients->next_id++;
    clients->connected.emplace(id, std::move(client));
    return id;
}

// Does nothing for an id that `queue_for_clients` has already removed.
void unregister_ws_client(BridgeState& state, std::uint64_t id) { state.area<WsClients>().lock()->connected.erase(id); }

void broadcast(BridgeState& state, const WsMessage& message) { queue_for_clients(state, message.text(), false); }

// Writes "data" before "type", the reverse of `WsMessage::text`. The lock taken for the check is
// released before `queue_for_clients` takes it again.
void broadcast_envelope(BridgeState& state, std::string_view type, Json data) {
    if (state.area<WsClients>().lock()->connected.empty()) return;  // large documents aren't written for nobody
    queue_for_clients(state, JsonWriter().object().member("data", data).member("type", type).end().text(), false);
}

void tell_everyone(const ServiceContext& context, std::string_view channel, const Json& argument) {
    emit_to_all(context.application, channel, argument);
    broadcast_envelope(context.bridge, ascii_upper(replace_all(std::string(channel), "-", "_")), argument);
}

void broadcast_to_authenticated(BridgeState& state, const WsMessage& message) {
    queue_for_clients(state, message.text(), true);
}

}
