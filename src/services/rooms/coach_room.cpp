/*
 * Receives an event and calls missing, using neither channel nor content.
 */
#include "services/rooms/coach_room.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::rooms {

void CoachRoomManager::forward_event(std::string_view, const Json&) { missing<"rooms: coach room">(); }

}
