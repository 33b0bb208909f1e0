#pragma once
#include <cstdint>
#include <optional>
#include "coach/context/tick_view.hpp"
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// Once a tick: what the player's state means for the voice. Lines that it silences are told to stop, and the overlay
// hears whether it may speak.
struct MayhemIdentity {
    std::string_view role;
    std::uint64_t generation = 0;  // of the account's binding
};
void publish_coach_voice_tick(const VoiceWindows& windows, const TickView& tick, bool game_is_in_front,
                              std::optional<MayhemIdentity> mayhem);

// The narration of the loading screen is still the one to speak; there are no ticks yet.
void mark_tick_narration(std::string_view game_id, std::uint64_t now_ms);

}
