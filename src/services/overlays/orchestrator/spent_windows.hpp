#pragma once
#include <string_view>
#include "base/core/clock.hpp"
#include "base/game/game_phase.hpp"
#include "services/overlays/orchestrator/overlay_desktop.hpp"

namespace tarnivel::overlays {

// The process of the overlays' pages keeps what it took for a match; only its end gives that back. So all overlay
// windows go some seconds after each match.
class SpentWindows {
public:
    SpentWindows(OverlayDesktop& desktop, Clock& clock) : desktop_(desktop), clock_(clock) {}

    // On every pass. True when they have just gone.
    bool end_after_match(GamePhase phase);

private:
    OverlayDesktop& desktop_;
    Clock& clock_;
    bool played_ = false;
    TimePoint last_used_{};
};

}
