/*
 * Silences the coach while the player has the word, and lets him speak again. An interruption is a
 * reason and two times in the shared voice state, which the lease reads to refuse claims and
 * renewals; the windows are told separately to stop what is sounding. Skipping a single line only
 * sends a message and leaves that state alone.
 */
#include "coach/voice/voice_interrupts.hpp"
#include "base/core/text.hpp"
#include "coach/speech/coach_voice.hpp"
#include "coach/voice/draft_summary_voice.hpp"
#include "services/bridge/game_window.hpp"
#include "services/voice/game_chat.hpp"

namespace tarnivel::coach {

void interrupt_coach_voice(const VoiceWindows& windows, std::string_view reason, std::uint64_t now_ms) {
    constexpr std::uint64_t silence_ms = 30'000;
    constexpr std::size_t longest_reason = 160;
    // Copied out under the lock, so that windows are told after it is released.
    std::string label, token;
    {
        const auto state = coach_voice_state().lock();
        state->interrupt_reason = first_characters(reason, longest_reason);
        // The first time says how long silence lasts; the second is what lines are dated against
        // afterwards. Begun at 10,000, both are 40,000.
        state->interrupt_until_ms = state->interrupt_window_end_ms = now_ms + silence_ms;
        if (const auto& playing = state->current_playback) {
            label = playing->label;
            token = playing->token;
        }
    }
    skip_draft_summary(windows);
    constexpr std::string_view why = "user_input";
    // The overlay is told even when no playback is recorded; the window that holds the line gets
    // its own message with the token.
    windows.tell("overlay-main", "coach-voice-cancel", Json::object({{"reason", why}, {"ordinaryOnly", true}}));
    if (!label.empty())
        windows.tell(label, "voice-playback-interrupt", Json::object({{"token", token}, {"reason", why}}));
}

void end_coach_voice_interrupt(std::string_view reason, std::uint64_t now_ms) {
    const auto state = coach_voice_state().lock();
    // With nothing running, the stored reason is empty, so a named reason matches nothing and an
    // empty one finds nothing to end.
    const bool ends = reason.empty() ? !state->interrupt_reason.empty() || state->interrupt_until_ms != 0
                                     : reason == state->interrupt_reason;
    if (!ends) return;
    state->interrupt_reason.clear();
    state->interrupt_until_ms = 0;
    // Set to now and not to zero: the lease still turns away lines made before the player had
    // finished. Ended at 15,000, the mark falls from 40,000 to 15,000.
    state->interrupt_window_end_ms = now_ms;
}

bool is_coach_voice_interrupted(std::uint64_t now_ms) {
    // The end itself is no longer silent: at exactly `interrupt_until_ms` the answer is false.
    return now_ms < coach_voice_state().lock()->interrupt_until_ms;
}

void skip_coach_voice_line(const bridge::BridgeState& bridge, const VoiceWindows& windows,
                           std::uint64_t pressed_at_ms) {
    // Outside the game's process the key does nothing here either.
    if (bridge::is_league_game_process(bridge) && !voice::is_game_chat_open(bridge))
        windows.tell("overlay-main", "coach-voice-skip-line", Json::object({{"pressedAtMs", pressed_at_ms}}));
}

}
