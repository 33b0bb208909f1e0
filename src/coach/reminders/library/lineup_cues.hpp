#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "coach/context/tick_view.hpp"
#include "coach/speech/coach_voice.hpp"

// The plan for a line-up brings lines for certain moments of the match. Each is told once, when its moment comes.
namespace tarnivel::coach {

struct PendingLineupCue {
    std::uint64_t armed_at_ms = 0;  // when it began to wait for another line's end; 0: it doesn't
};

struct LineupCueState {
    std::map<std::string, PendingLineupCue, std::less<>> pending_cues;
    std::set<std::string, std::less<>> done_cues;
};

struct SpokenLineupCue {
    std::string cue_id, text;
    std::uint64_t duration_ms = 0;
    std::optional<std::uint64_t> deadline_ms;  // it must have begun by then
};
// The cue that is due now, if any. The snapshot of great monsters is build_advisor_event_json's.
std::vector<SpokenLineupCue> run_lineup_cues(LineupCueState& state, const TickView& tick, const std::vector<Json>& cues,
                                             const Json& objectives, bool is_english,
                                             const VoiceInterrupts& interrupts);
void register_lineup_cue_event_key(LineupCueState& state, std::string_view cue_id, const Json& notice);
// Whether a cue's notice may still be spoken; one that is being spoken isn't held to the items any more.
bool lineup_cue_receipt(const LineupCueState& state, const Json& notice, std::uint64_t now_ms, bool is_renewal);

// The line-up's cues must not repeat what a notice has just said.
void lineup_cues_observe_decisions(LineupCueState& state, const Json& payload, std::string_view game_key,
                                   std::uint64_t now_ms);

}
