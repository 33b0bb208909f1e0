#pragma once
#include <cstdint>
#include <optional>
#include <utility>
#include "coach/context/tick_view.hpp"
#include "coach/facts/match_state_value.hpp"
#include "coach/runtime/live_state_lock.hpp"

// A small panel on the main overlay: how good the chances of winning are, what has changed them, and what to do about
// the next great monster.
namespace tarnivel::coach {

struct MatchValueRuntimeState {
    std::optional<std::int64_t> game_id;  // of the match that all of this is about
    MatchStateValueState model;
    MatchValueDisplayState display;
    std::optional<std::pair<std::uint64_t, MatchValueSummary>> last_emitted_notice;  // with its number
    double game_time = 0;
    std::uint64_t notice_seq = 0;
    std::uint64_t shown_at_ms = 0;     // when the overlay last showed a notice
    std::uint64_t tab_hold_count = 0;  // how often the scoreboard was opened in this match
    bool tab_latch = false;            // from its opening to its release
};
// Taken before the live state and the bridge's, never after them.
using GuardedMatchValue = Guarded<MatchValueRuntimeState>;

void run_match_value_display(const CoachServices& services, GuardedMatchValue& value, GuardedLiveState& live,
                             const TickView& tick);

// No match to show any more; the overlay is told once.
void reset_match_value_display(const CoachServices& services, GuardedMatchValue& value);

// What the overlay reports of the panel: {accepted}.
Json handle_match_value_display_receipt(const CoachServices& services, GuardedMatchValue& value, const Json& payload);

bool game_window_in_foreground(const bridge::BridgeState& bridge);
bool scoreboard_tab_gate(const bridge::BridgeState& bridge);

}
