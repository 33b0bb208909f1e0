#pragma once
#include <string>
#include "services/backend/service.hpp"

// How rooms are asked for: once, for no longer than a player waits, and every time that somebody asks.
namespace tarnivel::rooms {

struct RoomAnswer {
    int status = 0;  // 0: none came
    Json body;       // null when it can't be read
    bool is_offered = true;

    bool is_successful() const { return status >= 200 && status < 300; }
};

// On whose behalf and with which secret stands in the question: a room may outlive its player's sign-in.
RoomAnswer ask_for_room(const Scope& scope, backend::Service& service, backend::Question question);

// What a room's own program must know of it to change or close it
struct RoomKey {
    std::string id, base, token, host_secret;

    bool is_complete() const { return !id.empty() && !base.empty() && !token.empty() && !host_secret.empty(); }
    backend::Question question(const backend::Endpoint& endpoint) const;
};

// For a room that nobody here belongs to any more: tried again for a while. Does nothing without a complete key.
void end_room_later(TaskPool& tasks, backend::Service& service, const backend::Endpoint& endpoint, RoomKey room);

// A time or a number that services also write as a text
std::uint64_t number_or(const Json& value, std::uint64_t otherwise);

}
