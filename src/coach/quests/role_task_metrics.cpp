#include "coach/quests/role_task_metrics.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

TaskMetricOutcome evaluate_role_task_metrics(const Json&, const TaskTick&) {
    return missing<"quests: what happened that counts for a role's tasks", TaskMetricOutcome>();
}

}
