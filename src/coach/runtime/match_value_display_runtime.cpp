#include "coach/runtime/match_value_display_runtime.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

void run_match_value_display(const CoachServices&, GuardedMatchValue&, GuardedLiveState&, const TickView&) {
    missing<"coach: panel of the chances">();
}
void reset_match_value_display(const CoachServices&, GuardedMatchValue&) { missing<"coach: panel of the chances">(); }
Json handle_match_value_display_receipt(const CoachServices&, GuardedMatchValue&, const Json&) {
    return missing<"coach: panel of the chances", Json>();
}
bool game_window_in_foreground(const bridge::BridgeState&) { return missing<"coach: panel of the chances", bool>(); }
bool scoreboard_tab_gate(const bridge::BridgeState&) { return missing<"coach: panel of the chances", bool>(); }

}
