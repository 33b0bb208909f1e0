/*
 * Runs the loopback WebSocket server: it admits a connection by key or origin, registers it as a
 * client, sends it a snapshot and hands its texts to the inbound messages. A connection goes
 * through `refuse`, `welcome`, its texts and finally `forget`. In between, `clients_` ties it to
 * its registry id and to the kind of sender it was found to be at the start. `run_ws_server` makes
 * the visitors' key and keeps the server alive until its scope ends.
 */
#include "services/bridge/ws_server.hpp"
#include <unordered_map>
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/log.hpp"
#include "platform/net/loopback_server.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/own_origins.hpp"

namespace tarnivel::bridge {

namespace {

constexpr log::Target target{"tarnivel_app_lib::ws_server"};

// Replaces the whole file, readable by its owner only. It isn't flushed: the key is good for one
// run, so nothing of value is lost if the file doesn't survive a power cut.
Result<> write_key_file(std::string_view key) {
    return replace_file(TRY(app_data_dir()) / "ws-client.key", key, {.only_owner = true, .flushes = false});
}

SharedText shared(std::string text) { return std::make_shared<const std::string>(std::move(text)); }

class Server final : public WsServer {
public:
    Server(BridgeState& state, const InboundMessages& inbound, WsKeys keys)
        : state_(state), inbound_(inbound), keys_(std::move(keys)) {}

    // The server has to go first, because its callbacks use `clients_` and the state. Clients
    // still in the map then haven't passed through `forget` and are unregistered here, or the
    // registry would keep their `send`.
    ~Server() override {
        server_.reset();
        for (const auto& [connection, client] : clients_.copy()) unregister_ws_client(state_, client.id);
    }

    Result<> listen(std::uint16_t port) {
        LoopbackServerOptions options{.port = port, .web_socket = rules(), .body_limit = 0};
        server_ = TRY(LoopbackServer::start(std::move(options)));
        return {};
    }
    std::uint16_t port() const override { return server_->port(); }

private:
    // What is remembered of an open connection: the id to unregister it by, and the sender,
    // settled once at the opening and attached to each text that comes in.
    struct Client {
        std::uint64_t id = 0;
        Sender sender = Sender::visitor;
    };

    // The callbacks hold a bare `this`, so the object must neither move nor go before `server_`
    // does.
    WebSocketRules rules() {
        WebSocketRules rules;
        rules.refuse = [this](const ServerRequest& request) { return refuse(request); };
        rules.opened = [this](const WebSocketHandle& connection, const ServerRequest& request) {
            return welcome(connection, request);
        };
        rules.text = [this](const WebSocketHandle& connection, const std::string& text) {
            // `at` relies on `welcome` having entered the connection before its first text. The
            // lock ends with this statement, so handling a message doesn't block other
            // connections. `reply` refers to the local handle and must not be kept beyond the
            // call.
            const InboundPeer peer{.sender = clients_.lock()->at(connection.get()).sender,
                                   .reply = [&](std::string answer) { connection->send(shared(std::move(answer))); }};
            inbound_.handle_inbound_message(text, peer);
        };
        rules.binary = [](const WebSocketHandle&) { log::debug(target, "ignoring binary frame"); };
        rules.closed = [this](const WebSocketHandle& connection, std::string_view error) { forget(connection, error); };
        return rules;
    }

    // Compared in constant time, so that the time taken doesn't tell how much of a key was right.
    static bool shows(const ServerRequest& request, std::string_view key) {
        return equal_in_constant_time(request.query("key").value_or(""), key);
    }

    // The own pages' key is tested first and outweighs any origin. Without it, a request with no
    // origin or with one of our own comes from a program; a foreign origin makes it a visitor.
    Sender sender_of(const ServerRequest& request) const {
        if (shows(request, keys_.own_pages)) return Sender::own_page;
        const auto origin = request.header("origin");
        return !origin || is_own_origin(*origin) ? Sender::program : Sender::visitor;
    }

    // Nothing means admitted; a number is the HTTP status of the refusal. A page with a foreign
    // origin gets 403 unless it shows one of the two keys, while a program without an origin gets
    // in with none.
    std::optional<int> refuse(const ServerRequest& request) const {
        log::debug(target, "incoming WS connection", {{"peer", request.peer}});
        if (sender_of(request) != Sender::visitor || shows(request, keys_.visitors)) return {};
        log::debug(
            target, "WS connection ended with error",
            {{"peer", request.peer}, {"err", "origin not allowed"}, {"origin", request.header("origin").value_or("")}});
        return 403;
    }

    // Registered before the snapshot is made, so that no change in between is lost: what is broadcast from here on
    // waits behind the snapshot.
    std::vector<std::string> welcome(const WebSocketHandle& connection, const ServerRequest& request) {
        Client client{.sender = sender_of(request)};
        // `send` keeps its own copy of the handle for as long as the client is registered. Only
        // own pages count as authenticated, so `broadcast_to_authenticated` reaches neither
        // programs nor visitors.
        client.id =
            register_ws_client(state_, {.send = [connection](const SharedText& text) { return connection->send(text); },
                                        .authenticated = client.sender == Sender::own_page});
        clients_.lock()->emplace(connection.get(), client);

        std::vector<std::string> texts;
        const auto messages = ws_initial_messages(state_);
        for (const WsMessage& message : messages) texts.push_back(message.text());
        // Comes last in the snapshot, and is left out when there is nothing to tell.
        if (Json payload = build_lcu_update_payload(state_); payload.is_object() && !payload.empty())
            texts.push_back(WsMessage{"LCU_UPDATE", std::move(payload)}.text());
        return texts;
    }

    void forget(const WebSocketHandle& connection, std::string_view error) {
        // Found and removed in one step, with the lock released before the registry is touched. A
        // connection that isn't in the map has no registration to undo, only an error to log.
        const auto client = clients_.lock()->extract(connection.get());
        if (client.empty()) {
            log::debug(target, "WS connection ended with error", {{"peer", connection->peer()}, {"err", error}});
            return;
        }
        unregister_ws_client(state_, client.mapped().id);
        if (!error.empty()) log::debug(target, "WS inbound error", {{"err", error}});
    }

    BridgeState& state_;
    const InboundMessages& inbound_;
    const WsKeys keys_;
    Guarded<std::unordered_map<const WebSocketConnection*, Client>> clients_;
    std::unique_ptr<LoopbackServer> server_;
};

}

std::string new_ws_key() { return to_base64(random_bytes(32), Base64::url_safe, false); }

// The shortcuts are copied and their lock released before `inner` is locked, so the two locks are
// never held together here. Status, diagnostic and shortcuts are always sent, the rest only where
// known.
std::vector<WsMessage> ws_initial_messages(const BridgeState& state) {
    Json shortcuts = state.area<WsClients>().lock()->shortcuts;
    const auto inner = state.inner.lock();
    std::vector<WsMessage> messages{status_message(inner->lcu_connected), lcu_diagnostic_message(inner->lcu_diagnostic),
                                    shortcuts_sync_message(std::move(shortcuts))};
    const auto add = [&](const char* type, const Json& data) {
        if (!data.is_null()) messages.push_back({type, data});
    };
    add("CHAMP_SELECT", inner->champ_select_session);
    // The phase is text, so its absence shows as empty and not as null, which `add` wouldn't
    // notice.
    if (!inner->raw_gameflow_phase.empty()) add("GAMEFLOW_PHASE", inner->raw_gameflow_phase);
    add("LCU_PROFILE_UPDATE", inner->current_summoner);
    add("MAYHEM_OVERLAY_DATA", inner->mayhem_overlay_data);
    return messages;
}

// A server is handed out only once it listens; `port` relies on that, as `server_` is null before.
Result<std::unique_ptr<WsServer>> WsServer::start(BridgeState& state, const InboundMessages& inbound, WsKeys keys,
                                                  std::uint16_t port) {
    auto server = std::make_unique<Server>(state, inbound, std::move(keys));
    TRY(server->listen(port));
    return server;
}

void run_ws_server(const Scope& scope, BridgeState& state, const InboundMessages& inbound,
                   const std::string& own_pages_key) {
    const std::string address = fmt::format("127.0.0.1:{}", ws_port);
    const std::string visitors_key = new_ws_key();
    const auto server = WsServer::start(state, inbound, {.own_pages = own_pages_key, .visitors = visitors_key});
    if (!server) {
        log::warn(target, "WebSocket bridge could not bind its port; an older copy of the program may still hold it",
                  {{"addr", address}, {"err", server.error().text()}});
        return;
    }
    log::info(target, "WebSocket bridge listening", {{"addr", address}});
    // Written only once the port is ours: a second copy of the program that fails to bind must not
    // overwrite the key of the one still running. A failure here leaves own pages and programs
    // unaffected.
    if (auto written = write_key_file(visitors_key); !written)
        log::warn(target, "the player's own pages don't get the key", {{"err", written.error().text()}});
    // Nobody raises this signal, so the wait lasts until the scope ends; returning then destroys
    // the server.
    static_cast<void>(Signal().wait(scope));
}

}
