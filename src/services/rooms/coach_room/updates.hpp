#pragma once
#include <functional>
#include <optional>
#include <string_view>
#include "base/game/game_phase.hpp"
#include "services/rooms/coach_room/content.hpp"

namespace tarnivel::rooms {

// What one event changes. It is worked out without the content, which is then held only to compare and store.
struct CoachRoomUpdate {
    std::function<bool(CoachRoomContent&)> apply;  // true when something changed
    bool is_urgent = false;
};

// Nothing for an event that the phone doesn't show.
std::optional<CoachRoomUpdate> coach_room_update(std::string_view channel, const Json& value, std::uint64_t now_ms);

// What the program knows when a room is opened
struct CoachRoomMoment {
    GamePhase phase{};
    Json client, analysis, plan;
};
void refresh_coach_room_content(CoachRoomContent& content, const CoachRoomMoment& moment, std::uint64_t now_ms);

}
