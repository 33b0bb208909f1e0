#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>
#include "platform/net/web_socket.hpp"

namespace tarnivel::test {

// A client of the program's local WebSocket server, as a page or a tool on this machine would be. What doesn't come
// throws.
class SocketListener {
public:
    explicit SocketListener(std::uint16_t port = 29'150, std::string_view target = "/", HttpHeaders headers = {});

    Json next();  // the next message: {"type": ..., "data": ...}
    // The data of the next one of this type that is wanted; others are passed over.
    Json next(std::string_view type, const std::function<bool(const Json&)>& is_wanted = {});
    std::vector<Json> until_now();  // all messages that came
    void send(std::string_view text);
    void send(std::string_view type, const Json& data);

private:
    Json read(const Scope& limit);

    std::unique_ptr<WebSocketClient> socket_;
};

}
