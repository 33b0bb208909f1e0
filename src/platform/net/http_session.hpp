#pragma once
#include "platform/net/byte_stream.hpp"
#include "platform/net/connections.hpp"
#include "platform/net/entrance.hpp"
#include "platform/net/loopback_server.hpp"

namespace tarnivel {

// Serves one connection to a local server: its requests, one after the other, until it ends or becomes a WebSocket. The
// options and the other connections must last as long.
void start_http_session(ByteStream stream, const LoopbackServerOptions& options, Connections& connections,
                        std::shared_ptr<Entrance> entrance);

}
