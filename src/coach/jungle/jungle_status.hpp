#pragma once
#include "coach/jungle/gank_window.hpp"
#include "coach/lanes/status_evidence.hpp"

namespace tarnivel::coach {

// What the evaluators remember while the same visual evidence goes on
struct JungleCaches {
    LaneWindowMemories windows;
    ObjectiveLaneMemory objective_lanes;
};

// Null when there is nothing to say.
Json evaluate_lane_pressure_status(JungleCaches& caches, const RoleView& view);

// The player's own state as the authority summary tells it
Json self_resource_frame(const LiveMatch& match);

}
