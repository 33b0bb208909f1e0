/*
 * Condenses the cached quest state, the rating of the phase and the coach notes into one Json
 * record. Small readers at the top accept several spellings of a key and replace missing or
 * wrongly typed values; the line builders shape single entries with them, and the public function
 * at the end puts everything together. That function first takes copies from the shared areas of
 * the bridge and then reads those. Score lines, notes and compact lines are limited in number and
 * long texts are shortened, while other lists appear as counts.
 */
#include "commands/program/quest_health.hpp"
#include "base/core/json_bounds.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "coach/context/quest_state.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/match_documents.hpp"

namespace tarnivel::commands {

namespace {

std::string_view text_at(const Json& value, Keys keys) { return text_of(first_present_key(value, keys)); }

// Null means that no number was given, which keeps it apart from a real 0. Whole numbers pass
// unchanged and others are rounded, so 12.6 becomes 13.
Json number_at(const Json& value, Keys keys) {
    const Json& found = first_present_key(value, keys);
    if (!found.is_number()) return {};
    return found.as_i64().value_or(rounded_i64(found.as_f64().value_or(0)));
}
// Unlike number_at, a missing value counts as 0 here, so a score can be read without a check for
// null.
Json points_at(const Json& value, Keys keys) {
    const Json points = number_at(value, keys);
    return points.is_null() ? Json(0) : points;
}

// The result refers into the given value or to the static null, so the value has to outlive it.
// Null instead of an empty list lets task_summary tell a missing list from one that is empty.
const Json& list_at(const Json& value, Keys keys) {
    static const Json none;
    const Json& found = first_present_key(value, keys);
    return found.is_array() ? found : none;
}

// The texts of these names, under either spelling
Json texts_at(const Json& value, Keys names) {
    Json texts = Json::object();
    // The name "planId" is looked up as "planId" and as "plan_id", but is written as "planId" in
    // both cases.
    for (const std::string_view name : names) texts.set(name, text_at(value, {name, snake_case(name)}));
    return texts;
}

// The last ones, the very last first
Json newest(const Json& list, std::size_t most, Json (*line)(const Json&)) {
    Json lines = Json::array();
    const auto items = list.items();
    // The index runs one ahead of the entry it reads, so the unsigned count can stop at 0 without
    // wrapping. With five entries and a limit of three, i goes 5, 4, 3 and the entries 4, 3, 2 are
    // taken.
    for (std::size_t i = items.size(); i > 0 && lines.size() < most; --i) lines.push(line(items[i - 1]));
    return lines;
}

// The names under which the game time may stand, shared by score lines and notes.
const Keys game_time = {"gameTimeSec", "game_time_sec", "gameTime", "game_time"};

// Stays null when the owner has no light, rather than becoming an object of empty texts.
Json status_light(const Json& owner) {
    const Json& light = first_present_key(owner, {"statusLight", "status_light"});
    if (light.is_null()) return {};
    Json summary = texts_at(light, {"tone", "kind", "source"});
    summary.set("label", shortened_text(text_at(light, {"label"}), 60));
    return summary;
}

Json compact_line(const Json& line) {
    return Json::object({{"taskId", text_at(line, {"taskId", "task_id"})},
                         {"text", shortened_text(text_at(line, {"text", "compactLine", "compact_line"}), 80)},
                         {"statusLight", status_light(line)}});
}

Json score_line(const Json& entry) {
    Json line = texts_at(entry, {"eventId", "methodId"});
    line.set("scorePoints", points_at(entry, {"scorePoints", "score_points", "points"}));
    line.set("gameTimeSec", number_at(entry, game_time));
    line.set("label", shortened_text(text_at(entry, {"label", "reason", "text"}), 80));
    return line;
}

Json note_line(const Json& note) {
    Json line = texts_at(note, {"schemaVersion", "noteId", "source"});
    line.set("kind", text_at(note, {"kind", "type", "eventType", "event_type"}));
    line.set("gameTimeSec", number_at(note, game_time));
    line.set("title", shortened_text(text_at(note, {"title", "label"}), 60));
    return line;
}

// The id is the key under which the task was stored. It wins over the id inside the task, which is
// read when the key is empty.
Json task_summary(std::string_view id, const Json& task) {
    const Json& scores = list_at(task, {"scoreBreakdown", "score_breakdown"});
    const Json& own_events = list_at(task, {"progressEvents", "progress_events"});
    // An own list of events wins even when it is empty; the recent ones step in when there is no
    // such list.
    const Json& events =
        own_events.is_array() ? own_events : list_at(task, {"recentProgressEvents", "recent_progress_events"});
    const Json& progress = task["progress"];

    Json summary = texts_at(task, {"taskType", "slot", "status", "compactLine"});
    summary.set("taskId", id.empty() ? text_at(task, {"taskId", "task_id"}) : id);
    summary.set("name", text_at(task, {"name", "title"}));
    summary.set("score", points_at(task, {"score", "rawScore", "raw_score"}));
    // Stays null until there is a rating, whereas the score above falls back to 0.
    summary.set("ratingScore", number_at(task, {"ratingScore", "rating_score"}));
    summary.set("scoreGrade", text_at(task, {"scoreGrade", "score_grade", "grade"}));
    summary.set("gradePending", first_present_key(task, {"gradePending", "grade_pending"}).as_bool().value_or(false));
    summary.set("progressCurrent", number_at(progress, {"current"}));
    summary.set("progressTarget", number_at(progress, {"target"}));
    summary.set("progressCompleted", progress["completed"].as_bool().value_or(false));
    summary.set("scoreBreakdownCount", scores.size());
    summary.set("progressEventCount", events.size());
    summary.set("softEventCount", list_at(task, {"softEvents", "soft_events"}).size());
    summary.set("statusLight", status_light(task));
    // The three latest entries go along in full, the count above tells how many there are in
    // total.
    summary.set("recentScoreBreakdown", newest(scores, 3, score_line));
    return summary;
}

// Null as long as no progress is cached, so "no rating yet" differs from a rating with empty
// fields.
Json phase_rating(const Json& progress) {
    if (progress.is_null()) return {};
    Json rating = texts_at(progress, {"schemaVersion", "phaseId"});
    rating.set("overallRawScore", number_at(progress, {"overallRawScore", "overall_raw_score"}));
    rating.set("overallRatingScore", number_at(progress, {"overallRatingScore", "overall_rating_score"}));
    rating.set("overallGrade",
               text_at(progress, {"overallScoreGrade", "overall_score_grade", "overallGrade", "overall_grade"}));
    rating.set("taskRatingCount", list_at(progress, {"taskRatings", "task_ratings"}).size());
    return rating;
}

// Writes straight into the given summary, so these fields end up beside those that
// quest_health_summary has already set.
void add_quest_state(Json& summary, const Json& quests) {
    const Json& unavailable = quests["unavailable"];
    const Json& tasks = first_present_key(quests, {"tasksById", "tasks_by_id"});
    const Json texts = texts_at(quests, {"state", "planId", "gameId", "currentPhaseId", "selectedTaskId"});
    for (const auto& [name, text] : texts.members()) summary.set(name, text);
    summary.set("runtimeSchemaVersion", text_at(quests, {"schemaVersion", "schema_version"}));
    summary.set("unavailableReason", text_at(unavailable, {"reason"}));
    summary.set("unavailableMessage", shortened_text(text_at(unavailable, {"message"}), 120));

    Json lines = Json::array();
    // The first twelve lines are kept in their order; later ones are passed over.
    for (const Json& line : list_at(quests, {"compactLines", "compact_lines"}).items())
        if (lines.size() < 12) lines.push(compact_line(line));
    summary.set("compactLines", std::move(lines));

    Json summaries = Json::array();
    for (const auto& [id, task] : tasks.members()) summaries.push(task_summary(id, task));
    // The count has to be read before the next line moves the list away.
    summary.set("taskCount", summaries.size());
    summary.set("tasks", std::move(summaries));
    summary.set("recentProgressEventCount", list_at(quests, {"recentProgressEvents", "recent_progress_events"}).size());
    summary.set("recentSoftEventCount", list_at(quests, {"recentSoftEvents", "recent_soft_events"}).size());
}

}

Json quest_health_summary(const bridge::BridgeState& bridge) {
    const coach::SharedQuestState quests = bridge.area<coach::SharedQuestState>().copy();
    // The lock lasts until the end of this statement, long enough to copy the notes. Everything
    // after works on the copy and holds up nobody.
    const Json notes = bridge.area<bridge::MatchDocuments>().lock()->coach_notes;
    const bool is_known = !quests.quest_state->is_null();
    Json summary = Json::object(
        {{"schemaVersion", "quest_health_summary_v1"},
         {"capturedAtMs", bridge.clock().unix_ms_u64()},
         {"latestRuntimeStateKnown", is_known},
         {"phaseRating", phase_rating(bridge::cached_quest_progress(bridge))},
         {"coachNotes", Json::object({{"count", notes.size()}, {"latest", newest(notes, 5, note_line)}})}});
    // Without a state the record ends here with a diagnosis. The fields of the quest state are
    // then absent, not empty, so readers should look at latestRuntimeStateKnown first.
    if (!is_known) {
        summary.set("diagnosis", "no_quest_runtime_state_cached");
        return summary;
    }
    summary.set("latestRuntimeUpdatedAtMs", quests.quest_state_updated_at_ms);
    add_quest_state(summary, *quests.quest_state);
    return summary;
}

}
