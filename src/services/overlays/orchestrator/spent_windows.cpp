#include "services/overlays/orchestrator/spent_windows.hpp"
#include "base/core/text.hpp"

namespace tarnivel::overlays {

// A line that the coach speaks at the end is heard out, and the popup about the match may still be coming.
static constexpr Duration rest_after_match = 10s;

bool SpentWindows::end_after_match(GamePhase phase) {
    const bool playing = is_loading_or_playing(phase);
    played_ = played_ || playing;
    if (!played_) return false;
    const TimePoint now = clock_.now();
    if (playing || one_of(phase, {GamePhase::ready_check, GamePhase::champ_select}) ||
        desktop_.is_any_overlay_visible())
        last_used_ = now;
    if (now - last_used_ < rest_after_match) return false;
    desktop_.end_overlay_windows();
    played_ = false;
    return true;
}

}
