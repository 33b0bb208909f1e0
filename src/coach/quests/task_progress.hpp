#pragma once
#include <span>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// What a match's tasks are measured by on a tick: the same for all of them
struct TaskTick {
    const LiveMatch& match;
    std::span<const Json> domain_events;  // of the whole match, as the player's side sees them
    double game_time = 0;                 // seconds
    const Json& active_task_ids;          // of the plan's phase
    bool is_observing = false;   // a jungler is worth more than the other one in a team that is worth less, or reverse
    const Json& previous_state;  // the tasks after the tick before: "quest_runtime_state_v1"

    // For junglers; else null
    const Json& jungle_state;   // "jungle_live_state_v1"
    const Json& jungle_status;  // what its status says
    const Json& lane_pressure;  // how the lanes stand: "lane_pressure_rolling_stats_v1"

    const Json& client_context;  // what other programs report of the player
    const Json& screen;          // what was seen of the match, as where the player stands on the minimap
};

// How far a task of the plan is: its points, grade and texts
Json build_task_progress(const Json& task, const TaskTick& tick);

}
