#pragma once
#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include "base/core/json.hpp"

namespace tarnivel::coach {

struct ConditionContext;

// Since when the players of a lane are over the river: by "enemy", "my" or "watch", and lane
struct LaneCrossing {
    std::uint64_t seen_ms = 0;  // when the frame was taken that showed it last
    double since = 0;           // game time
};
using LaneCrossings = std::map<std::pair<std::string_view, std::string_view>, LaneCrossing>;

// Who has pushed past the river in which lane, by the minimap: the readings' `laneCrossings`. Beside that it has how
// far each laner stands ("laneProgress", "bottomProgress") and where minions were seen ("laneTrace"). Progress goes
// from 0 at the player's base to 1 at the enemy's. Once for each pass.
Json track_lane_crossings(LaneCrossings& crossings, const ConditionContext& context);

}
