#include "coach/quests/process_windows.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

ProcessWindows score_process_window(const Json&, const TaskTick&) {
    return missing<"quests: care for side lanes under pressure", ProcessWindows>();
}

}
