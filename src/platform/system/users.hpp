#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/session_user.hpp"

namespace tarnivel {

std::optional<UserId> process_user(std::uint32_t pid);  // who started it; nothing when it has gone

struct SocketEnd {
    std::string address;  // "127.0.0.1" or "::1"
    std::uint16_t port;
};

// Who holds one end of a connection within this machine; nothing once it has been let go.
std::optional<UserId> socket_user(const SocketEnd& end, const SocketEnd& other_end);

// Who will read what is sent to such an end: whoever took the connection or, until somebody has, whoever listens there.
std::optional<UserId> answering_user(const SocketEnd& end, const SocketEnd& own_end);

}
