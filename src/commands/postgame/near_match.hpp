#pragma once
#include "services/bridge/gameflow.hpp"

namespace tarnivel::commands {

// From champion select to its end. Then the game needs the machine, and nothing else may open or use it.
inline bool is_match_near(const bridge::BridgeState& state) {
    const std::string phase = bridge::current_gameflow_phase(state);
    return phase == "ChampSelect" || bridge::is_game_running_phase(phase);
}

}
