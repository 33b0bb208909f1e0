/*
 * Condenses a finished rating and the quest state into one history entry for a phase. The rating
 * decides which tasks appear and in what order; each is joined by its task id with the state's
 * record, which fills the gaps and supplies reasons and events. Tasks, reasons and events are all
 * capped, so the number kept per entry stays bounded.
 */
#include "coach/quests/quest_history.hpp"
#include <algorithm>
#include <span>
#include "base/core/json_fields.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::coach {

namespace {

struct HistoryField {
    const char* name;
    const char* keys[2];
};
// Each row gives the name in the history and the two spellings to look for. Fields with just one
// spelling repeat it to fill both places.
constexpr HistoryField task_fields[] = {{"taskId", {"taskId", "task_id"}},
                                        {"name", {"name", "name"}},
                                        {"metric", {"representativeMetric", "representative_metric"}},
                                        {"importance", {"importanceLabel", "importance_label"}},
                                        {"grade", {"grade", "grade"}},
                                        {"assessment", {"assessment", "assessment"}},
                                        {"rawScore", {"rawScore", "raw_score"}},
                                        {"threshold", {"gradeThresholds", "grade_thresholds"}},
                                        {"goal", {"goalText", "goal_text"}}};

// The first member that is there and not null
const Json& json_first_value(const Json& value, Keys keys) {
    // The result is a reference, so the null returned for "nothing found" has to outlive the call.
    static const Json none;
    for (std::string_view key : keys)
        if (const Json& member = value[key]; !member.is_null()) return member;
    return none;
}

// Keeps four facts of an event under short names; its ids and evidence are dropped.
Json history_event(const Json& event) {
    return Json::object({{"at", json_first_value(event, {"gameTimeSec", "game_time_sec", "gameTime", "game_time"})},
                         {"label", event["label"]},
                         {"points", json_first_value(event, {"scorePoints", "score_points", "points"})},
                         {"mode", json_first_value(event, {"scoringMode", "scoring_mode"})}});
}

// The rating's own words come first; the state adds what led to them.
Json history_task(const Json& graded, const Json& runtime) {
    constexpr std::size_t most_reasons = 4, most_events = 40;
    Json task = Json::object();
    for (const auto& [name, keys] : task_fields) {
        // The state's value is used only when the rating has none or null under both spellings.
        const Json& own = json_first_value(graded, {keys[0], keys[1]});
        task.set(name, own.is_null() ? json_first_value(runtime, {keys[0], keys[1]}) : own);
    }
    const auto reasons = first_present_key(runtime, {"generatedReason", "generated_reason"}).items();
    // The array is put into the task first and then filled through the returned reference, which
    // saves a copy.
    Json& kept_reasons = task.set("reasons", Json::array());
    for (const Json& reason : reasons.first(std::min(reasons.size(), most_reasons))) kept_reasons.push(reason);

    const auto events = first_present_key(runtime, {"progressEvents", "progress_events"}).items();
    Json& kept_events = task.set("events", Json::array());
    // Reasons are cut at the end, but events at the beginning, so the latest ones survive: of 50
    // events, the 11th to the 50th are kept in their order.
    for (const Json& event : events.last(std::min(events.size(), most_events))) kept_events.push(history_event(event));
    return task;
}

}

std::optional<QuestHistoryEntry> build_quest_history_entry(const Json& quest_state, const Json& rating) {
    constexpr std::size_t most_tasks = 12;
    // The phase id is trimmed before the check, so one made of spaces counts as missing. Without a
    // phase id or graded tasks there is no entry.
    const std::string_view phase_id = trim(text_of(json_first_value(rating, {"phaseId", "phase_id"})));
    const auto graded = rating["tasks"].items();
    if (phase_id.empty() || graded.empty()) return {};

    const Json& records = first_present_key(quest_state, {"tasksById", "tasks_by_id"});
    Json tasks = Json::array();
    // Only the first 12 graded tasks are kept. One without a record in the state still gets its
    // entry, with the rating's fields and empty reasons and events.
    for (const Json& task : graded.first(std::min(graded.size(), most_tasks)))
        tasks.push(history_task(task, records[text_of(first_present_key(task, {"taskId", "task_id"}))]));
    return QuestHistoryEntry{
        std::string(phase_id),
        Json::object({{"overallGrade", first_present_key(rating, {"overallGrade", "overall_grade"})},
                      {"tasks", std::move(tasks)}})};
}

}
