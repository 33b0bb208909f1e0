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
    GankWindowMemory ganks;
};

JungleLiveRecord evaluate_lane_pressure_status(JungleCaches& caches, const RoleView& view);

// The player's own state as the authority summary tells it
Json self_resource_frame(const Json& snapshot, const Json& active_player);

// What a status says about the jungle ("jungle_live_verdict_v1"), and that with its evidence ("jungle_live_state_v1")
Json evaluate_jungle_status(const Json& bubble, double game_time);
Json build_jungle_live_state(const Json& bubble, const Json& verdict, const Json& tracking, double game_time);

// A small status of its own for a fresh observation: "wave_wait" or "vision_check". Null when it has no wording.
struct JungleImmediate {
    std::string_view state_key;
    std::string_view copy_id;
    std::string_view lane;  // empty when it isn't about one
    std::string_view trigger;
};
Json evaluate_jungle_immediate(const Json& base_status, const TopStatusEvidence& frame,
                               const JungleImmediate& reaction);

}
