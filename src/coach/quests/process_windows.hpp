#pragma once
#include <vector>
#include "coach/quests/task_progress.hpp"

namespace tarnivel::coach {

// Whether the player was there while a side lane was under pressure: events for when he was, and for when he wasn't
struct ProcessWindows {
    std::vector<Json> covered, uncovered;
};
ProcessWindows score_process_window(const Json& task, const TaskTick& tick);

}
