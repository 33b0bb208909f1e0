#pragma once
#include <optional>
#include <string>
#include <vector>
#include "coach/quests/task_progress.hpp"

namespace tarnivel::coach {

// What happened in the match that counts for a task, as its role's evaluators see it. The events are task events.
struct TaskMetricOutcome {
    std::vector<Json> progress_events, soft_events;
    std::optional<std::string> status;  // "observing" while what it needs to see isn't there
};
TaskMetricOutcome evaluate_role_task_metrics(const Json& task, const TaskTick& tick);

}
