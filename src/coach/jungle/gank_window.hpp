#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "coach/context/status_bubble.hpp"
#include "coach/context/tick_view.hpp"
#include "coach/jungle/lane_gank.hpp"
#include "coach/jungle/objectives/objective_lanes.hpp"

// The status of a jungler: a lane where he could come, or a great monster.
namespace tarnivel::coach {

// A status that could be shown
struct GankCandidate {
    std::string_view tone;  // "go", "prepare", "stable" or "danger"
    std::string label, short_text, detail;
    std::string state_key;
    std::string_view urgency = "normal";
    std::string_view copy_id;  // the key of its wording, with its braces
    std::int64_t priority = 0;
};

struct GankWindowInputs {
    const TickView& tick;
    const Json& own_health;       // from 0 to 1
    const Json& lane_pressure;    // the minions of each lane; null when they weren't counted
    const Json& visual_evidence;  // with the icons on the minimap
    const Json& champions;        // "live_champion_state_v1" with what else is known of the match
    std::string_view camera_lane;
    const LaneWindowRecord* window = nullptr;
    const Json& coach_plan;
    const Json& quest_plan;                           // null while there is none that can be used
    const StatusLightEntry* last_gank = nullptr;      // the gank that was shown a moment ago
    std::string_view objective_key, objective_label;  // of the great monster that comes next; empty when none is near
};
// The memory is kept while the same visual evidence goes on.
Json evaluate_gank_window(ObjectiveLaneMemory& memory, const GankWindowInputs& inputs);

}
