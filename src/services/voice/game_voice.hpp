#pragma once
#include <string>
#include "services/bridge/service_context.hpp"

namespace tarnivel::voice {

// Nobody listens to a player who has signed out.
void stop_game_voice_for_sign_out(const bridge::ServiceContext& context);

// Players of one match can talk to each other while it lasts.
void sync_game_voice_with_phase(const bridge::ServiceContext& context, const std::string& effective_phase);

}
