#pragma once
#include <vector>
#include "coach/quests/task_evidence.hpp"
#include "coach/quests/task_progress.hpp"

// Tasks about dragons, grubs and the jungle: what the player's team took, and what he got while the other side took
// something.
namespace tarnivel::coach {

std::vector<MethodEvidence> evaluate_resource_task(const Json& task, const TaskTick& tick);

}
