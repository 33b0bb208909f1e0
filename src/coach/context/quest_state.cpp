#include "coach/context/quest_state.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

std::vector<std::string> quest_task_ids(const Json& quest_state) {
    std::vector<std::string> ids;
    const Json* tasks = first_member(quest_state, {"tasksById", "tasks_by_id"});
    const Json* listed = first_member(quest_state, {"activeTaskIds", "active_task_ids"});
    if (!tasks || (listed && !listed->is_array())) return ids;
    for (const auto& [id, task] : tasks->members()) {
        const bool is_listed =
            !listed || std::ranges::any_of(listed->items(), [&](const Json& each) { return each.as_text() == id; });
        if (is_listed && task["status"].as_text() == "active") ids.push_back(id);
    }
    return ids;
}

}
