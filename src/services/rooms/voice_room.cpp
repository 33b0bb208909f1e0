/*
 * Each entry point of the voice room here leaves its arguments unused and calls `missing` with the
 * same label.
 */
#include "services/rooms/voice_room.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::rooms {

void voice_room_on_auth_token_changed(const bridge::ServiceContext&, std::string_view) {
    missing<"rooms: voice room">();
}
void reset_voice_room(const bridge::ServiceContext&) { missing<"rooms: voice room">(); }
void hold_voice_room_key(const bridge::ServiceContext&, bool) { missing<"rooms: voice room">(); }

}
