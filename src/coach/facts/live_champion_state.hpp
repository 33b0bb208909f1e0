#pragma once
#include <optional>
#include <string_view>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// Who plays which lane on both sides, and in what shape: {ally: {"TOP": {level, dead, …}}, enemy: …}. Null without the
// player's team.
Json build_live_champion_state(const LiveMatch& match);

// The allies who play a lane, in the worst shape that any of them is in; none for what isn't known
struct AllyLaneUnits {
    std::optional<double> health, resource;  // parts of a full bar
    std::optional<bool> any_dead;

    bool health_ready() const { return health.value_or(0) >= 0.52; }
    bool resource_ready() const { return resource.value_or(0) >= 0.3; }
};
AllyLaneUnits ally_lane_unit_state(const Json& live_champions, std::string_view lane);

}
