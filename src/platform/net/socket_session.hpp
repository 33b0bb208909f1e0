#pragma once
#include "base/core/failures.hpp"
#include "platform/net/byte_stream.hpp"
#include "platform/net/connections.hpp"
#include "platform/net/socket_outbox.hpp"

namespace tarnivel {

// A defect in a handler is reported, and its connection goes on.
template <class F>
void run_handler(F call) {
    try {
        call();
    } catch (...) {
        report_current_failure("local server");
    }
}

// Ends a session from any thread, on its own.
template <class Session>
std::function<void()> dropping(std::weak_ptr<Session> session, asio::any_io_executor executor) {
    return [session = std::move(session), executor = std::move(executor)] {
        if (auto open = session.lock()) asio::post(executor, [open = std::move(open)] { open->drop(); });
    };
}

// Makes a connection that asked for it a WebSocket: reads, and writes what its outbox holds, until it ends. The rules
// and the other connections must last as long.
void start_socket_session(ByteStream stream, const WebSocketRules& rules, Connections& connections,
                          std::shared_ptr<Entrance> entrance, BeastRequest upgrade, ServerRequest request);

}
