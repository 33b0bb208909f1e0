#pragma once
#include <cstdint>
#include <optional>
#include <string>

// Other people's programs on this machine aren't the player's, whatever they call themselves.
namespace tarnivel {

using UserId = std::uint32_t;

// The user whose session this is, also in the copy that an administrator restart has started as root.
UserId session_user();

// Root counts as the player too: nothing here is closed to it anyway.
bool is_player(UserId user);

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
