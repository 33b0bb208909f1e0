#pragma once
#include <string_view>
#include "services/bridge/service_context.hpp"

namespace tarnivel::rooms {

// A room belongs to the user who opened it.
void voice_room_on_auth_token_changed(const bridge::ServiceContext& context, std::string_view token);
void reset_voice_room(const bridge::ServiceContext& context);

// The key by which the player talks to the others in the room
void hold_voice_room_key(const bridge::ServiceContext& context, bool held);

}
