#pragma once
#include <vector>
#include "coach/quests/task_progress.hpp"

namespace tarnivel::coach {

// While a side lane is under pressure, the player should be near: one event every few minutes, among the covered ones
// if he was, else among the others, which are only shown.
struct ProcessWindows {
    std::vector<Json> covered, uncovered;
};
ProcessWindows score_process_window(const Json& task, const TaskTick& tick);

}
