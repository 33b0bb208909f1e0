#include "coach/quests/task_progress.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json build_task_progress(const Json&, const TaskTick&) { return missing<"quests: progress of a task", Json>(); }

}
