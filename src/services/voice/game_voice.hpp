#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::voice {

// Nobody listens to a player who has signed out.
void stop_game_voice_for_sign_out(const bridge::ServiceContext& context);

}
