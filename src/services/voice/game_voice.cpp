#include "services/voice/game_voice.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::voice {

void stop_game_voice_for_sign_out(const bridge::ServiceContext&) { missing<"voice: listening during a game">(); }

void sync_game_voice_with_phase(const bridge::ServiceContext&, const std::string&) {
    missing<"voice: talk within a match">();
}

}
