#pragma once
#include <optional>
#include <string>
#include "coach/quests/task_evidence.hpp"
#include "coach/quests/task_progress.hpp"

// Laners are rewarded for a lead that they can use, and for a deficit that doesn't grow.
namespace tarnivel::coach {

// Ahead in creeps and with priority in the lane, within the last minute before an early dragon or the grubs
std::optional<MethodEvidence> lead_resource_window(const Json& task, const TaskTick& tick);

// Behind in creeps, but not further than a minute ago
std::string cs_deficit_method(std::string_view task_id);  // empty for tasks that don't know it
std::optional<MethodEvidence> track_cs_deficit(const Json& task, const TaskTick& tick);

}
