/*
 * Builds toasts for task events that earned points and weren't told before. It walks the tasks of
 * an available quest state, picks the events by points and key, and hands each to the toast
 * builder along with its task. The caller owns the set of told keys and has to pass the same one
 * each time, or old events are told again.
 */
#include "coach/quests/progress_toasts.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"

namespace tarnivel::coach {

namespace {

// Ready-made progress text wins, even if it is empty. Otherwise the line is built from the raw
// score: 12 points with grade "B" give "当前分数：12分·B", while a missing or "pending" grade gives
// "当前分数：12分".
std::string progress_text_of(const Json& task) {
    const Json* told = first_member(task["detail"], {"currentProgressText", "current_progress_text"});
    if (told && told->is_text()) return std::string(text_of(*told));
    const std::string_view grade = json_first_string(task, {"grade"});
    const std::int64_t score = json_first_integer(task, {"rawScore", "raw_score"}).value_or(0);
    const bool is_graded = !grade.empty() && grade != "pending";
    return fmt::format("当前分数：{}分{}{}", score, is_graded ? "·" : "", is_graded ? grade : "");
}

Json build_toast(const std::string& task_id, const Json& task, const Json& event, std::string_view key,
                 std::int64_t points) {
    const std::string_view name = json_first_string(task, {"name"}), label = json_first_string(event, {"label"});
    Json toast = Json::object({
        {"title", fmt::format("✅ {} +{}分", name, points)},
        {"label", label},
        {"reason", label},
        {"points", points},
    });
    set_both(toast, "schemaVersion", "schema_version", "quest_progress_toast_v1");
    set_both(toast, "eventId", "event_id", json_first_string(event, {"eventId", "event_id"}));
    set_both(toast, "dedupeKey", "dedupe_key", key);
    // This id is the member name under which the task is stored, not a field of the task itself.
    set_both(toast, "taskId", "task_id", task_id);
    set_both(toast, "taskName", "task_name", name);
    set_both(toast, "scoringMode", "scoring_mode", json_first_string(event, {"scoringMode", "scoring_mode"}));
    set_both(toast, "progressText", "progress_text", progress_text_of(task));
    set_both(toast, "scorePoints", "score_points", points);
    return toast;
}

}

std::vector<Json> take_progress_toasts(const Json& quest_state, std::set<std::string, std::less<>>& told) {
    std::vector<Json> toasts;
    const Json* tasks = first_member(quest_state, {"tasksById", "tasks_by_id"});
    if (quest_state["state"].as_text() != "available" || !tasks) return toasts;
    for (const auto& [id, task] : tasks->members()) {
        const Json* events = first_member(task, {"progressEvents", "progress_events"});
        if (!events) continue;
        for (const Json& event : events->items()) {
            const auto points = json_first_integer(event, {"scorePoints", "score_points", "points"});
            const std::string_view key = json_first_string(event, {"dedupeKey", "dedupe_key", "eventId", "event_id"});
            // The insertion comes last because it marks the key as told. An event that has no
            // points yet isn't marked and can still be told once it has some. Events without a key
            // are skipped, since they couldn't be recognised the next time.
            if (points.value_or(0) > 0 && !key.empty() && told.emplace(key).second)
                toasts.push_back(build_toast(id, task, event, key, *points));
        }
    }
    return toasts;
}

}
