#pragma once
#include <vector>
#include "coach/quests/task_evidence.hpp"
#include "coach/quests/task_progress.hpp"

// Single moments of a match that a laner's task rewards: kills that he had a part in, towers and great monsters that
// his team took. Each counts for one of the task's methods.
namespace tarnivel::coach {

// In his own lane; for the carry also kills and towers after the laning phase
std::vector<MethodEvidence> evaluate_top_lane_events(const Json& task, const TaskTick& tick);
std::vector<MethodEvidence> evaluate_mid_lane_events(const Json& task, const TaskTick& tick);
std::vector<MethodEvidence> evaluate_carry_event_metrics(const Json& task, const TaskTick& tick);
std::vector<MethodEvidence> evaluate_bot_breakthrough(const Json& task, const TaskTick& tick);

// In other lanes
std::vector<MethodEvidence> evaluate_mid_side_lane_kills(const Json& task, const TaskTick& tick);
std::vector<MethodEvidence> evaluate_support_roam_kill_assists(const Json& task, const TaskTick& tick);

std::vector<MethodEvidence> evaluate_bot_objective_presence(const Json& task, const TaskTick& tick);

}
