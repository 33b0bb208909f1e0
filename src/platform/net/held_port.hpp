#pragma once
#include <cstdint>
#include <string>
#include <vector>
#include "base/core/file_streams.hpp"

namespace tarnivel {

// A port of 127.0.0.1 that stays taken while nobody serves there: when a server dies, the next one finds its place
// free, and no other user's program has answered meanwhile.
class HeldPort {
public:
    static Result<HeldPort> take(std::uint16_t port);  // 0: any that is free. Fails with the system's text.

    std::uint16_t number() const { return number_; }
    int socket() const { return socket_.descriptor(); }

    // This process becomes that program, which gets the socket's descriptor as its last argument. Returns only on
    // failure.
    Error leave_to(std::vector<std::string> command) const;

private:
    HeldPort(OpenFile socket, std::uint16_t number) : socket_(std::move(socket)), number_(number) {}
    OpenFile socket_;
    std::uint16_t number_;
};

}
