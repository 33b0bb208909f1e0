/*
 * Prepares a quest state for readers that know older member names, and picks out the tasks under
 * way. told_quest_state() adds copies under the older names, while quest_task_ids() reads either
 * spelling.
 */
#include "coach/context/quest_state.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {

struct Names {
    const char *name, *older;
};

void name_twice(Json& record, std::initializer_list<Names> lists) {
    // Json(*list) copies the value before set() changes the record that the pointer leads into. A
    // missing list gets no older name.
    for (const auto& [name, older] : lists)
        if (const Json* list = std::as_const(record).find(name)) record.set(older, Json(*list));
}

}

Json told_quest_state(Json quest_state) {
    if (!quest_state["tasksById"].empty()) {
        Json& tasks = quest_state.member("tasksById");
        // The loop runs over the same table that it changes, which works because member(id) is
        // asked just for ids that are there already.
        for (const auto& [id, task] : std::as_const(tasks).members())
            name_twice(tasks.member(id), {{"scoreBreakdown", "score_breakdown"},
                                          {"progressEvents", "progress_events"},
                                          {"softEvents", "soft_events"}});
    }
    // This has to follow the loop over the tasks, so that the copy under tasks_by_id holds their
    // older names too.
    if (quest_state.is_object())
        name_twice(quest_state, {{"compactLines", "compact_lines"},
                                 {"tasksById", "tasks_by_id"},
                                 {"recentProgressEvents", "recent_progress_events"},
                                 {"recentSoftEvents", "recent_soft_events"}});
    return quest_state;
}

std::vector<std::string> quest_task_ids(const Json& quest_state) {
    std::vector<std::string> ids;
    const Json* tasks = first_member(quest_state, {"tasksById", "tasks_by_id"});
    const Json* listed = first_member(quest_state, {"activeTaskIds", "active_task_ids"});
    // Without a list of active ids the status alone decides; a list that isn't an array gives no
    // tasks.
    if (!tasks || (listed && !listed->is_array())) return ids;
    for (const auto& [id, task] : tasks->members()) {
        const bool is_listed =
            !listed || std::ranges::any_of(listed->items(), [&](const Json& each) { return each.as_text() == id; });
        if (is_listed && task["status"].as_text() == "active") ids.push_back(id);
    }
    return ids;
}

}
