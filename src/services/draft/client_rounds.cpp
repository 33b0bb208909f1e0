#include "services/draft/client_rounds.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/gameflow_phases.hpp"

namespace tarnivel::draft {

ClientRounds::ClientRounds(lcu::ClientLink& link, Duration period) : bridge_(link.bridge), period_(period) {
    link.observers.reachable.add([came = client_came_] { came->raise(); });
}

bool ClientRounds::wait(const Scope& scope) {
    const bool follows = is_followed();
    if (follows || followed_) {
        followed_ = follows;
        return scope.sleep(period_).has_value();
    }
    followed_ = true;
    return client_came_->wait(scope).has_value();
}

bool ClientRounds::is_followed() const {
    const std::string phase = bridge::current_raw_gameflow_phase(bridge_);
    return bridge::lcu_transport_status(bridge_).available || phase == "ChampSelect" ||
           bridge::is_game_running_phase(phase);
}

}
