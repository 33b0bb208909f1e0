#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>
#include "coach/context/tick_view.hpp"
#include "coach/notices/opponents_items.hpp"
#include "coach/speech/coach_voice.hpp"

// The plan for a line-up brings lines for certain moments of the match. Each is told once, when its moment comes.
namespace tarnivel::coach {

struct PendingLineupCue {
    std::uint64_t armed_at_ms = 0;  // when it began to wait for another line's end; 0: it doesn't
    std::uint64_t armed_until_ms = 0;
    double from = 0, until = 0;  // game time in which it may be spoken
    Json cue = {};
};

// What a champion had when a cue about his items came due: one more item, and it no longer fits.
struct LineupItems {
    std::uint64_t finished = 0;
    ItemCounts counts;
    bool changed = false;
    std::uint64_t due_at_ms = 0;  // the latest moment at which it may begin
};

struct LineupCueState {
    std::string game_key;
    std::map<std::string, PendingLineupCue, std::less<>> pending_cues;
    std::set<std::string, std::less<>> done_cues;
    std::map<std::string, LineupItems, std::less<>> items;       // by cue
    std::map<std::string, bool, std::less<>> reached;            // level or items, at the last look
    std::set<std::string, std::less<>> eligible_cues;            // whose champion lives
    std::map<std::string, std::string, std::less<>> event_keys;  // of spoken cues' notices
    std::set<std::string, std::less<>> seen_events;
    std::optional<double> last_game_time;
    std::uint64_t last_tick_at_ms = 0;
    int spoken = 0;
    // When other lines have spoken of the same
    std::optional<std::uint64_t> objective_spoken_at_ms;
    std::map<std::string, std::uint64_t, std::less<>> role_spoken_at_ms;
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

// " We are ahead by 2 dragons." Empty when there is nothing to say, or nothing sure.
std::string lineup_game_summary(const LiveMatch& match, bool is_english);

}
