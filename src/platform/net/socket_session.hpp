#pragma once
#include "base/core/failures.hpp"
#include "platform/net/byte_stream.hpp"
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

// Makes a connection that asked for it a WebSocket: reads, and writes what its outbox holds, until it ends. The rules
// must last as long.
void start_socket_session(ByteStream stream, const WebSocketRules& rules, std::shared_ptr<Entrance> entrance,
                          BeastRequest upgrade, ServerRequest request);

}
