#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>
#include "base/core/file_streams.hpp"
#include "platform/net/http.hpp"

// Servers for this user's programs on this machine: HTTP, and WebSocket connections that begin as such a request.
namespace tarnivel {

using SharedText = std::shared_ptr<const std::string>;

struct ServerRequest {
    std::string method;
    std::string target;  // path and query as they were sent
    HttpHeaders headers;
    std::string body;
    std::string peer;  // "127.0.0.1:50000"

    std::string_view path() const;
    std::optional<std::string_view> header(std::string_view name) const;  // in any case
    std::optional<std::string> query(std::string_view name) const;        // decoded
};

// One connected client. Usable from any thread, and harmless when the client or the server has gone.
class WebSocketConnection {
public:
    virtual ~WebSocketConnection() = default;
    // Queues a text and never waits. False when the client has gone, or reads so slowly that it was dropped.
    virtual bool send(SharedText text) = 0;
    virtual void close() = 0;
    virtual const std::string& peer() const = 0;

    // For tests of clients: bytes as they are, past every rule of the protocol.
    virtual void send_raw(std::string bytes) = 0;
};
using WebSocketHandle = std::shared_ptr<WebSocketConnection>;

struct WebSocketRules {
    // The status with which a connection is refused; nothing accepts it.
    std::function<std::optional<int>(const ServerRequest&)> refuse;
    // Texts that the client gets first, before everything that was queued meanwhile.
    std::function<std::vector<std::string>(const WebSocketHandle&, const ServerRequest&)> opened;
    std::function<void(const WebSocketHandle&, std::string)> text;  // one after the other, in their order
    std::function<void(const WebSocketHandle&)> binary;
    // Once, also when the client left during the upgrade; the error is empty for a proper end. Not when the server
    // ends.
    std::function<void(const WebSocketHandle&, std::string_view error)> closed;
    std::size_t message_limit = 64 << 20;
    std::size_t queue_limit = 64 << 20;  // bytes that a client may leave unread before it is dropped
};

struct ServerIdentity {
    std::string certificate;  // PEM
    std::string key;
};

// An answer that is too large to hold in memory: it goes out piece by piece, as fast as the client takes it.
struct FileAnswer {
    int status = 200;
    HttpHeaders headers;  // without the length
    FileReader file;      // stands where the answer begins
    std::uint64_t size = 0;
};

using HttpReply = std::function<void(HttpResponse)>;  // at any time, from any thread; the first one counts

// Handlers run on the server's few threads, those of one connection one after the other.
struct LoopbackServerOptions {
    std::uint16_t port = 0;        // 0: any that is free
    std::optional<int> held_port;  // or a socket that listens already: the descriptor of a HeldPort
    std::optional<ServerIdentity> tls;
    std::function<std::optional<FileAnswer>(const ServerRequest&)> file;  // asked first; none goes on to the next
    std::function<HttpResponse(const ServerRequest&)> http;               // without one: 404
    std::function<void(const ServerRequest&, HttpReply)> http_later;  // in its place, for answers that take their time
    std::optional<WebSocketRules> web_socket;
    // An answer has been handed over whole, so that the server may end. Its status.
    std::function<void(int)> answered;

    std::size_t most_connections = 256;      // then the one that has said nothing for the longest makes room
    std::size_t most_unfinished = 96 << 20;  // bytes of all messages that clients have begun and not ended
    std::size_t head_limit = 8 << 10;
    std::size_t body_limit = 16 << 20;
    Duration request_within = 30s;
    HttpResponse unreadable{.status = 400};  // for what is no request, too large or too slow
};

class LoopbackServer {
public:
    virtual ~LoopbackServer() = default;  // closes all connections
    virtual std::uint16_t port() const = 0;

    // Listens on 127.0.0.1. Fails with the system's text when the port is taken.
    static Result<std::unique_ptr<LoopbackServer>> start(LoopbackServerOptions options);
};

}
