/*
 * Picks the one quest task that advice on a fight attaches to and copies a bounded part of it into
 * a new JSON object. The lookup first refuses a quest state of another schema or one that isn't
 * available, then tries three preferred ids in order and after them the tasks as stored; one
 * filter decides in both passes. The chosen task goes to the builder, which reads camelCase or
 * snake_case fields and writes most of its own under both spellings.
 */
#include "coach/quests/bound_task_context.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/match_fields.hpp"
#include "coach/context/quest_state.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

namespace {

// What the reader makes of the first elements; those it refuses don't count.
Json first_of(const Json& list, std::size_t count, std::optional<Json> (*read)(const Json&)) {
    // The limit counts accepted elements, not those looked at: with a limit of 3, the list [7,
    // "a", "b", "c", "d"] read by json_string_value gives a, b and c.
    Json taken = Json::array();
    for (const Json& element : list.items()) {
        if (taken.size() == count) break;
        if (auto value = read(element)) taken.push(std::move(*value));
    }
    return taken;
}

}

// A task needs a resource mode to pass. After that only the four words below refuse it, in any
// letter case, so an unknown status counts as live.
bool is_live_resource_task(std::string_view task_id, const Json& task) {
    return default_resource_mode(task, task_id) && !one_of(ascii_lower(json_first_string(task, {"status"})),
                                                           {"expired", "completed", "cancelled", "unavailable"});
}

Json build_chain_trade_tasks(std::string_view task_id, const Json& task) {
    constexpr std::size_t reasons = 3, methods = 4;
    // The id that the task tells of itself goes before the key it is stored under, which is the
    // fallback.
    const std::string_view own_id = task_kind(task).id;
    Json context = Json::object({{"status", json_first_string(task, {"status"})}});
    set_both(context, "schemaVersion", "schema_version", "quest_bound_task_context_v1");
    set_both(context, "boundTaskId", "bound_task_id", own_id.empty() ? task_id : own_id);
    set_both(context, "boundTaskName", "bound_task_name", json_first_string(task, {"name"}));
    set_both(context, "boundTaskCompactLine", "bound_task_compact_line",
             json_first_string(task, {"compactLine", "compact_line"}));
    // Tasks that passed is_live_resource_task have a mode already; "chain" is for callers that
    // come here directly.
    set_both(context, "resourceMode", "resource_mode", default_resource_mode(task, task_id).value_or("chain"));
    set_both(context, "taskGoalText", "task_goal_text", json_first_string(task, {"goalText", "goal_text"}));
    set_both(context, "taskType", "task_type", task_kind(task).type);
    set_both(context, "representativeMetric", "representative_metric",
             json_first_string(task, {"representativeMetric", "representative_metric"}));
    set_both(context, "generatedReason", "generated_reason",
             first_of(first_present_key(task, {"generatedReason", "generated_reason"}), reasons, json_string_value));
    set_both(context, "completionMethods", "completion_methods",
             first_of(task_completion_methods(task), methods, completion_method_entry));
    return context;
}

Json quest_bound_task_context(const Json& quest_state, BoundTo bound_to) {
    const Json& tasks = first_present_key(quest_state, {"tasksById", "tasks_by_id"});
    if (first_present_key(quest_state, {"schemaVersion", "schema_version"}).as_text() != "quest_runtime_state_v1" ||
        quest_state["state"].as_text() != "available")
        return {};
    const bool takes_any = bound_to == BoundTo::any_task;
    const std::vector<std::string> active = takes_any ? std::vector<std::string>() : quest_task_ids(quest_state);
    // With any_task the list of active ids stays empty and is never searched. With active_task an
    // empty list means that nothing fits.
    const auto fits = [&](std::string_view id, const Json& task) {
        return (takes_any || std::ranges::find(active, id) != active.end()) && is_live_resource_task(id, task);
    };
    // The order of these ids is their priority: when the first and the second both fit, the first
    // is bound, wherever they stand in the quest state.
    for (std::string_view id : {"early_resources", "crossmap_trade", "resource_loss_minimization"})
        if (const Json* task = tasks.find(id); task && fits(id, *task)) return build_chain_trade_tasks(id, *task);
    for (const auto& [id, task] : tasks.members())
        if (fits(id, task)) return build_chain_trade_tasks(id, task);
    return {};
}

}
