#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::sidecar {

// The teammates' portraits stand in the order of their roles, so the line-up says whose they are. Both are null when
// the frame doesn't show them.
struct TeammateHud {
    Json hud;             // as the sidecar saw it, with role and champion for each portrait
    Json champion_state;  // by role: health, resource, ultimate
};
TeammateHud bind_teammate_hud(const Json& observation, const Json& lineup, std::string_view self_champion);

}
