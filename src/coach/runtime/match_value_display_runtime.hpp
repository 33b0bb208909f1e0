#pragma once
#include "coach/runtime/live_state_lock.hpp"
#include "coach/runtime/match_value_panel.hpp"
#include "services/settings/release_channel.hpp"

// A small panel on the main overlay: how good the chances of winning are, what has changed them, and what to do about
// the next great monster.
namespace tarnivel::coach {

struct MatchValueRuntime {
    // Taken before the live state and the bridge's, never after them.
    Guarded<MatchValueRuntimeState> state{};
    bool is_offered = settings::is_internal_channel();  // still being tried out
};

void run_match_value_display(const CoachServices& services, MatchValueRuntime& value, GuardedLiveState& live,
                             const TickView& tick);

// There is no match to show any more; the overlay is told once.
void reset_match_value_display(const CoachServices& services, MatchValueRuntime& value);

// What the overlay reports of the panel: {accepted}.
Json handle_match_value_display_receipt(const CoachServices& services, MatchValueRuntime& value, const Json& report);

bool game_window_in_foreground(const bridge::BridgeState& bridge);
bool scoreboard_tab_gate(const bridge::BridgeState& bridge);  // the scoreboard is held open in a match

}
