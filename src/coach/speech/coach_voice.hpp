#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "coach/speech/companion_cap.hpp"
#include "coach/speech/danger_warnings.hpp"
#include "coach/speech/health_trend.hpp"
#include "coach/speech/voice_budget.hpp"
#include "coach/speech/voice_history.hpp"

namespace tarnivel::coach {

// The line that is being spoken. Whoever holds it renews it while the line plays; nobody else speaks meanwhile.
struct VoicePlayback {
    std::string label;  // of the window that speaks
    std::string token;  // of its claim
    Json payload;       // the card with the line
    std::uint64_t priority = 0;
    std::uint64_t playing_until_ms = 0;
};

// A voice that the player wants to hear before he chooses it: once, and soon.
struct VoiceSample {
    std::string token;
    VoiceHistoryScope match;  // it belongs to this moment of this player
    std::uint64_t expires_at_ms = 0;
    bool consumed = false;
};

// Keeps the voice free for a line that had to wait.
struct HeldLease {
    std::uint64_t priority = 0;
    std::uint64_t until_ms = 0;
    bool operator==(const HeldLease&) const = default;
};

// All that the coach's voice remembers between calls. Times are those of the wall clock.
struct CoachVoiceState {
    // The match, as the last tick saw it
    std::string game_id;
    std::uint64_t last_tick_at_ms = 0;
    std::optional<double> health;
    std::optional<bool> is_dead;
    std::uint64_t busy_until_ms = 0;      // hurt or dead: what isn't pressing waits
    std::uint64_t last_busy_mark_ms = 0;  // the same, kept into the next match
    HealthTrend narration_calm;
    DangerEpisodeState danger_gate;
    std::string tick_narration_game_id;  // the tick found its narration of the loading screen still true
    std::uint64_t tick_narration_at_ms = 0;

    // The player speaks, and the coach is silent
    std::string interrupt_reason;
    std::uint64_t interrupt_until_ms = 0;       // 0: he doesn't
    std::uint64_t interrupt_window_end_ms = 0;  // when that ended, or is to end

    // What is spoken and was spoken
    std::optional<VoicePlayback> current_playback;
    std::optional<HeldLease> held_lease;
    VoiceBudgetLedger voice_budget;
    CompanionVoiceCap companion_cap;
    VoiceHistory voice_history;
    Json last_strategy_decision;  // the card that carried it

    std::map<std::string, VoiceSample, std::less<>> voice_samples;  // one for each window
    std::uint64_t voice_sample_count = 0;
};

// There is one voice in the program. Its lock is held for short steps only, never while others are told.
Guarded<CoachVoiceState>& coach_voice_state();

// When the player was last busy, and when he last spoke; a line from before that has missed its moment.
struct VoiceInterrupts {
    std::uint64_t busy_until_ms = 0;
    std::uint64_t ended_at_ms = 0;  // of the last interruption; ahead while one lasts
};
VoiceInterrupts coach_voice_interrupt_snapshot();

}
