/*
 * Paces a polling loop while there is a client or a match, allows one more paced round once both
 * are gone, and then blocks until the client is reachable again.
 */
#include "services/draft/client_rounds.hpp"
#include "base/game/game_phase.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::draft {

ClientRounds::ClientRounds(lcu::ClientLink& link, Duration period)
    : bridge_(link.bridge), period_(period), beat_(link.bridge, period, 2s) {
    // The observer holds its own share of the signal, so the callback stays valid even if it
    // outlives this object.
    link.observers.reachable.add([came = client_came_] { came->raise(); });
}

bool ClientRounds::wait(const Scope& scope, Lobby lobby) {
    const bool follows = is_followed();
    if (follows || followed_) {
        followed_ = follows;
        return lobby == Lobby::rests ? beat_.wait(scope) : scope.sleep(period_).has_value();
    }
    followed_ = true;
    return client_came_->wait(scope).has_value();
}

bool ClientRounds::is_followed() const {
    const GamePhase phase = bridge::current_raw_gameflow_phase(bridge_);
    return bridge::lcu_transport_status(bridge_).available || is_drafting_or_playing(phase);
}

}
