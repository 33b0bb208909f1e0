#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "coach/speech/coach_voice.hpp"

// Who speaks first, who waits, and what is said even while the player fights. Nothing here locks: callers hold the
// voice's state.
namespace tarnivel::coach {

// speak: the voice is free. preempt: the line that is spoken gives way, but the new one has to ask again.
enum class VoiceLeaseDecision : std::uint8_t { speak, wait, preempt };
struct VoiceLeaseAnswer {
    VoiceLeaseDecision decision;
    std::optional<HeldLease> held;  // from now on
    bool operator==(const VoiceLeaseAnswer&) const = default;
};
VoiceLeaseAnswer decide_voice_lease(std::uint64_t priority, bool is_narration,
                                    const std::optional<VoicePlayback>& playing, const std::optional<HeldLease>& held,
                                    std::uint64_t now_ms);

bool is_mainline_narration(const Json& card);
bool is_custom_coach_notice(const Json& card);
bool is_voice_decision_event(const Json& card);  // of something that happened, not a status or an explanation
VoiceBudgetLedger::LineClass voice_event_priority_class(const Json& card);

// Some lines are worth saying to a player who is busy, others only to one who is alive, or dead.
bool is_exempt_from_busy_wait(const Json& card, std::optional<double> health, std::optional<bool> is_dead);
bool should_defer_for_player_state(const CoachVoiceState& state, const Json& card, std::uint64_t priority,
                                   bool is_renewal, std::uint64_t now_ms);
bool should_interrupt_playback(const CoachVoiceState& state, const VoicePlayback& playing, bool lost_health,
                               std::uint64_t now_ms);

// Whether a line of teaching waits for the end of the one that is spoken.
bool teaching_notice_follows_playback(const Json& card, const Json& playing_card);

bool is_tick_narration_current(const CoachVoiceState& state, const Json& card, std::uint64_t now_ms);
bool voice_tick_stale(const CoachVoiceState& state, const Json& card, std::uint64_t now_ms);

// Counts a line of the companion whose sound has begun; false when it isn't one, or not the one that is spoken.
bool playback_companion_cap(CoachVoiceState& state, std::string_view label, std::string_view token,
                            const Json& receipt);
std::string phase_notice_key(const Json& notice);  // these carry no speech
void record_voice_budget_use(VoiceBudgetLedger& budget, const std::string& key, const Json& card, std::uint64_t now_ms);
VoiceBudgetLedger::Line budget_line_of(const Json& card);

}
