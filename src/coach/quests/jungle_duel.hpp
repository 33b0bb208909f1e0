#pragma once
#include "coach/quests/runtime_events.hpp"
#include "coach/quests/task_progress.hpp"

// Whether a jungler keeps up with the other one, minute by minute and at 8:00 and 14:00. Without an opponent there is
// nothing to earn.
namespace tarnivel::coach {

RoleMetricRecord evaluate_jungle_carry_economy(const TaskTick& tick);
RoleMetricRecord evaluate_jungle_economy_process(const TaskTick& tick);

}
