#pragma once
#include <string>
#include <string_view>
#include "coach/quests/task_progress.hpp"

// What the player should watch for in a task right now. A lane's scenario has its own words, and others once the lane
// is lost.
namespace tarnivel::coach {

std::string base_task_metric(const Json& task, std::string_view status, bool is_pending);
std::string final_task_metric(const Json& task, std::string_view base_metric, std::string_view status, bool is_demoted);

bool is_lane_scenario_demoted(const Json& task, const TaskTick& tick);

// How far behind in creeps the player was at the last full minute and the one before; null for other tasks.
Json next_cs_deficit_track(const Json& task, const TaskTick& tick);

}
