#pragma once
#include <optional>
#include "coach/jungle/gank_window.hpp"
#include "coach/lanes/status_evidence.hpp"

namespace tarnivel::coach {

// What the last tick knew of the jungler's situation. The documents are kept for other stages.
struct JungleLiveRecord {
    Json live_state, live_verdict;
    Json status_view;  // what the status display reads of it
    Json runtime_authority;
    Json status;  // null when there is nothing to say
};

// What the evaluators remember while the same visual evidence goes on
struct JungleCaches {
    LaneWindowMemories windows;
    ObjectiveLaneMemory objective_lanes;
};

JungleLiveRecord evaluate_lane_pressure_status(JungleCaches& caches, const RoleView& view);

// The player's own state as the authority summary tells it
Json self_resource_frame(const Json& snapshot, const Json& active_player);

}
