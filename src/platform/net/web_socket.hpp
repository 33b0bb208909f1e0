#pragma once
#include <memory>
#include <string>
#include "platform/net/http.hpp"

namespace tarnivel {

struct WebSocketRequest {
    std::string url;  // ws or wss
    HttpHeaders headers;
    CertificateRule certificates;
    Duration connect = 10s;  // up to the server's agreement
    std::size_t message_limit = 64 << 20;
};

// A connection to a server; on this machine to one of the player's own alone, as for HTTP. Pings are answered by
// themselves, whether somebody reads or not.
class WebSocketClient {
public:
    virtual ~WebSocketClient() = default;

    // Fails with "status" and the number when the server refuses, else like an HTTP request.
    static Result<std::unique_ptr<WebSocketClient>> connect(const Scope& scope, WebSocketRequest request);

    // The next whole message. A wait that ends early loses nothing. Fails with "closed" after the last one, or with
    // what broke the connection.
    virtual Result<std::string> read(const Scope& scope) = 0;
    virtual Result<> write(const Scope& scope, std::string text) = 0;
};

}
