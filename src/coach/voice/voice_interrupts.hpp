#pragma once
#include <cstdint>
#include <string_view>
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// The player speaks: the coach falls silent for half a minute, or until he has ended. Only who began an interruption
// ends it by its reason; an empty one ends any.
void interrupt_coach_voice(const VoiceWindows& windows, std::string_view reason, std::uint64_t now_ms);
void end_coach_voice_interrupt(std::string_view reason, std::uint64_t now_ms);
bool is_coach_voice_interrupted(std::uint64_t now_ms);

// The player has pressed the key that skips a line; while he writes in the game's chat, it is only a letter.
void skip_coach_voice_line(const bridge::BridgeState& bridge, const VoiceWindows& windows, std::uint64_t pressed_at_ms);

}
