#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Connections below every protocol, for peers that break the rules. Whatever takes more than ten seconds throws.
namespace tarnivel::test {

class RawSocket {
public:
    explicit RawSocket(std::uint16_t port);  // to a server on this machine
    RawSocket(RawSocket&& other) noexcept;
    ~RawSocket();

    void send(std::string_view bytes);
    std::string receive(std::size_t count);
    std::string receive_up_to(std::string_view end);  // with it
    bool ended();                                     // waits until the other side closes; false when something comes

    void ask_for_web_socket();  // as a client: the request, and the server's agreement

private:
    friend class RawListener;
    struct Descriptor {
        int value;
    };
    explicit RawSocket(Descriptor descriptor) : descriptor_(descriptor.value) {}
    int descriptor_;
};

class RawListener {
public:
    RawListener();
    ~RawListener();
    std::uint16_t port() const { return port_; }
    RawSocket accept();
    RawSocket accept_web_socket();  // after the agreement

private:
    int descriptor_;
    std::uint16_t port_;
};

}
