#pragma once
#include <functional>
#include <optional>
#include <utility>
#include "base/core/async.hpp"
#include "services/rooms/room_service.hpp"

namespace tarnivel::rooms {

// What is known of a room of the player's
template <class State>
class RoomRecord : public Guarded<State> {
public:
    explicit RoomRecord(std::function<void()> tell_pages) : tell_pages_(std::move(tell_pages)) {}

    // Changes it and tells the pages.
    template <class Change>
    void change(Change change) {
        {
            const auto state = this->lock();
            change(*state);
        }
        tell_pages_();
    }

    // Another user has signed in, or nobody: nothing of it stays but the key to close it with. None without a room.
    std::optional<RoomKey> leave() {
        RoomKey left;
        {
            const auto room = this->lock();
            if (room->key.id.empty()) return {};
            left = std::move(room->key);
            *room = {.generation = room->generation + 1};
        }
        tell_pages_();
        return left;
    }

    // The same user's
    void renew_token(std::string_view token) {
        const auto room = this->lock();
        if (!room->key.token.empty()) room->key.token = token;
    }

private:
    const std::function<void()> tell_pages_;
};

}
