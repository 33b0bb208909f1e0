/*
 * Keeps the one shared voice state, built on first use, and copies its interruption times out
 * under the lock.
 */
#include "coach/speech/coach_voice.hpp"

namespace tarnivel::coach {

Guarded<CoachVoiceState>& coach_voice_state() {
    static Guarded<CoachVoiceState> state;
    return state;
}

VoiceInterrupts coach_voice_interrupt_snapshot() {
    const auto state = coach_voice_state().lock();
    return {.busy_until_ms = state->last_busy_mark_ms, .ended_at_ms = state->interrupt_window_end_ms};
}

}
