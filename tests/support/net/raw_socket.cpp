/*
 * Speaks TCP on the loopback address byte by byte, with just enough HTTP to get a WebSocket
 * connection agreed on either side. A RawSocket is a connection, made by connecting to a port or
 * by a RawListener that accepts one. Both own their descriptor and close it. Failures throw, and
 * socket timeouts turn a silent peer into such a failure.
 */
#include "support/net/raw_socket.hpp"
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>
#include <cstring>
#include <stdexcept>
#include <utility>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel::test {

static constexpr timeval patience{.tv_sec = 10, .tv_usec = 0};

// Has to come right after the system call that it checks, because the message is made from errno.
static void require(bool done, const char* what) {
    if (!done) throw std::runtime_error(std::string(what) + ": " + std::strerror(errno));
}

static int open_socket() {
    const int descriptor = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    require(descriptor >= 0, "socket");
    // On Linux these limits also hold for connect and accept. They count for a single call, so a
    // loop of calls may take longer in all.
    for (const int limit : {SO_RCVTIMEO, SO_SNDTIMEO})
        ::setsockopt(descriptor, SOL_SOCKET, limit, &patience, sizeof(patience));
    return descriptor;
}

static sockaddr_in local_address(std::uint16_t port) {
    return {.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
}

RawSocket::RawSocket(std::uint16_t port) : descriptor_(open_socket()) {
    const sockaddr_in address = local_address(port);
    require(::connect(descriptor_, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) == 0, "connect");
}
// The source keeps -1, which its destructor skips, so the descriptor is closed once.
RawSocket::RawSocket(RawSocket&& other) noexcept : descriptor_(std::exchange(other.descriptor_, -1)) {}
RawSocket::~RawSocket() {
    if (descriptor_ >= 0) ::close(descriptor_);
}

void RawSocket::send(std::string_view bytes) {
    while (!bytes.empty()) {
        // The kernel may take only a part: of 10 bytes it takes 4, and the next round sends the
        // other 6. MSG_NOSIGNAL makes a closed peer an error here instead of a SIGPIPE that would
        // end the test program.
        const ssize_t sent = ::send(descriptor_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
        require(sent > 0, "send");
        bytes.remove_prefix(static_cast<std::size_t>(sent));
    }
}

std::string RawSocket::receive(std::size_t count) {
    std::string bytes(count, '\0');
    // MSG_WAITALL waits for the full count. Fewer bytes mean that the peer closed or the time ran
    // out, and both throw.
    require(::recv(descriptor_, bytes.data(), count, MSG_WAITALL) == static_cast<ssize_t>(count), "receive");
    return bytes;
}

// Reads single bytes so that nothing behind `end` is taken from the socket. WebSocket frames that
// follow the headers at once are still there for the next receive().
std::string RawSocket::receive_up_to(std::string_view end) {
    std::string bytes;
    while (!bytes.ends_with(end)) bytes += receive(1);
    return bytes;
}

bool RawSocket::ended() {
    char byte = 0;
    const ssize_t received = ::recv(descriptor_, &byte, 1, 0);
    // A reset counts as an end like an orderly close, which gives 0. A timeout throws, and a byte
    // that does come is used up.
    require(received >= 0 || errno == ECONNRESET, "wait for the end");
    return received <= 0;
}

void RawSocket::ask_for_web_socket() {
    send(
        "GET / HTTP/1.1\r\nHost: localhost\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n"
        "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\nSec-WebSocket-Version: 13\r\n\r\n");
    if (!receive_up_to("\r\n\r\n").starts_with("HTTP/1.1 101 ")) throw std::runtime_error("no WebSocket");
}

RawListener::RawListener() : descriptor_(open_socket()) {
    // Port 0 lets the system choose. getsockname then writes the chosen port back into `address`.
    sockaddr_in address = local_address(0);
    socklen_t size = sizeof(address);
    auto* const general = reinterpret_cast<sockaddr*>(&address);
    require(::bind(descriptor_, general, size) == 0 && ::listen(descriptor_, 8) == 0, "listen");
    ::getsockname(descriptor_, general, &size);
    port_ = ntohs(address.sin_port);
}
RawListener::~RawListener() { ::close(descriptor_); }

RawSocket RawListener::accept() {
    const int descriptor = ::accept4(descriptor_, nullptr, nullptr, SOCK_CLOEXEC);
    require(descriptor >= 0, "accept");
    ::setsockopt(descriptor, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof(patience));
    return RawSocket(RawSocket::Descriptor{descriptor});
}

RawSocket RawListener::accept_web_socket() {
    constexpr std::string_view key_header = "Sec-WebSocket-Key: ";
    RawSocket socket = accept();
    const std::string request = socket.receive_up_to("\r\n\r\n");
    // The search minds upper and lower case, so the client has to spell the header just as it is
    // here.
    const std::size_t key = request.find(key_header) + key_header.size();
    const std::string proof =
        request.substr(key, request.find("\r\n", key) - key) + "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
    socket.send(
        "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: " +
        to_base64(digest(Digest::sha1, proof)) + "\r\n\r\n");
    return socket;
}

}
