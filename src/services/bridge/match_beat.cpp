/*
 * Paces a loop by the game phase: from the draft on, a wait is a plain sleep, and before it the
 * wait ends with the next phase news or after the rest.
 */
#include "services/bridge/match_beat.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::bridge {

// With a pause of 5 s and the default rest of 3 s, the rest becomes 5 s.
MatchBeat::MatchBeat(BridgeState& state, Duration pause, Duration rest)
    : state_(state), pause_(pause), rest_(std::max(pause, rest)), phases_(state.phase_news.reader()) {}

bool MatchBeat::wait(const Scope& scope) { return wait(scope, pause_); }

bool MatchBeat::wait(const Scope& scope, Duration pause) {
    if (!is_before_draft(current_gameflow_phase(state_))) return scope.sleep(pause).has_value();
    static_cast<void>(phases_.next(scope.within(rest_)));
    return !scope.stopping();
}

}
