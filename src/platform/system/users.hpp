#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/session_user.hpp"

// Every user of this machine can run programs under any name, listen on its ports and connect to them. Whoever believes
// what comes from there, or sends there what others mustn't know, asks first whose it is.
namespace tarnivel {

std::optional<UserId> process_user(std::uint32_t pid);  // who started it; nothing when it has gone
bool is_players_process(std::uint32_t pid);

struct SocketEnd {
    std::string address;  // "127.0.0.1" or "::1"
    std::uint16_t port;
};

// Whether the player's own program is at the other end of a connection within this machine: one that was taken up here,
// or one that was made from here, where it may still wait for whoever listens.
bool player_asks(const SocketEnd& end, const SocketEnd& own_end);
bool player_answers(const SocketEnd& end, const SocketEnd& own_end);

}
