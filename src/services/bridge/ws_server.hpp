#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/bridge/inbound.hpp"
#include "services/bridge/ws_messages.hpp"

// Offers the live state to clients on this machine. Each one gets a snapshot, then every change.
namespace tarnivel::bridge {

inline constexpr std::uint16_t ws_port = 29150;

// What a client shows to the server: "ws://127.0.0.1:29150/?key=...". Made anew for every run.
struct WsKeys {
    std::string own_pages;  // they get it before their scripts run, and may ask for the player's sign-in and change it
    std::string visitors;   // the player gives it to any page that he wants to follow the game
};
std::string new_ws_key();

// What a new client is told first, in this order.
std::vector<WsMessage> ws_initial_messages(const BridgeState& state);

// Every web page that the player visits could reach the server. Browsers name the page's origin, other programs don't:
// one that isn't this program's has to know the key.
class WsServer {
public:
    virtual ~WsServer() = default;  // closes all connections
    virtual std::uint16_t port() const = 0;

    // The state and the messages outlive it.
    static Result<std::unique_ptr<WsServer>> start(BridgeState& state, const InboundMessages& inbound, WsKeys keys,
                                                   std::uint16_t port = ws_port);
};

// Serves until the scope ends; the player finds the key for visitors in "ws-client.key" in the data folder. The program
// runs on without it when the port is taken.
void run_ws_server(const Scope& scope, BridgeState& state, const InboundMessages& inbound,
                   const std::string& own_pages_key);

}
