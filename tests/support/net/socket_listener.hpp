#pragma once
#include <string>
#include <string_view>
#include "platform/net/web_socket.hpp"

namespace tarnivel::test {

// A client of the program's local WebSocket server, as a page or a tool on this machine would be. What doesn't come
// throws.
class SocketListener {
public:
    explicit SocketListener(std::uint16_t port = 29'150, std::string_view target = "/", HttpHeaders headers = {});

    Json next();                       // the next message: {"type": ..., "data": ...}
    Json next(std::string_view type);  // the data of the next one of this type; others are passed over
    void send(std::string_view text);
    void send(std::string_view type, const Json& data);

private:
    std::unique_ptr<WebSocketClient> socket_;
};

}
