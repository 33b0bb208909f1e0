#pragma once
#include <cstdint>

namespace tarnivel::coach {

// While the player speaks, the coach is silent.
struct VoiceInterrupts {
    std::uint64_t busy_until_ms = 0;
    std::uint64_t ended_at_ms = 0;  // of the last interruption; ahead while one lasts
};
VoiceInterrupts coach_voice_interrupt_snapshot();

}
