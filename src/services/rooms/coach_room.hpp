#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::rooms {

// Mirrors what the windows are told to the player's phone, while such a room is open. One managed object.
class CoachRoomManager {
public:
    // Called with every event for all windows, before they get it; never waits.
    void forward_event(std::string_view channel, const Json& argument);
};

}
