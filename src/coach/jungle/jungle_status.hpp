#pragma once
#include <memory>
#include "coach/jungle/gank_window.hpp"
#include "coach/lanes/status_evidence.hpp"

namespace tarnivel::coach {

// What the last tick knew of the jungler's situation, kept for other stages
struct JungleLiveRecord {
    Json live_state, live_verdict;
    Json runtime_authority;
    Json situation;                      // all else, at full length
    std::shared_ptr<const Json> status;  // that was shown; none before

    // Everything in one document of a sensible size. It is long work, so it is done for who asks.
    Json status_view() const;
};

struct JungleEvaluation {
    Json status;  // null when there is nothing to say
    JungleLiveRecord live;
};

// What the evaluators remember while the same visual evidence goes on
struct JungleCaches {
    LaneWindowMemories windows;
    ObjectiveLaneMemory objective_lanes;
};

JungleEvaluation evaluate_lane_pressure_status(JungleCaches& caches, const RoleView& view);

// The player's own state as the authority summary tells it
Json self_resource_frame(const LiveMatch& match);

}
