/*
 * Settles the points of a task's progress events, adds them up, and writes them and the rating of
 * a group of tasks as JSON. score_progress_event has to come first: it stores the settled points
 * in the event itself. score_breakdown_entry and sum_event_score_points then read them back from
 * there without the task, so the list and the total agree. Keys of several words are written in
 * camel and in snake case, and reading accepts both. score_track_json stands apart and works from
 * totals that its caller has filled in.
 */
#include "coach/quests/task_scoring.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"
#include "base/game/match_fields.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/quest_grades.hpp"

namespace tarnivel::coach {

namespace {

struct Names {
    const char *camel, *snake;
};
// How and when a method counts
constexpr Names scoring_fields[] = {{"scoringMode", "scoring_mode"},
                                    {"checkpointSec", "checkpoint_sec"},
                                    {"evaluationWindowSec", "evaluation_window_sec"}};

// The points of the completion method win; the event's own are a fallback, with "points" as the
// last. A source that gives a number ends the search even if the number is negative: where the
// method has none, a scorePoints of -5 beside points of 3 gives -5, which is then raised to 0.
std::int64_t event_points(const Json& task, std::string_view method_id, const Json& event) {
    auto points = method_score_points(task, method_id);
    if (!points) points = first_lenient_integer({event["scorePoints"], event["score_points"]});
    if (!points) points = event["points"].as_i64();
    return std::max<std::int64_t>(points.value_or(0), 0);
}

bool has_confidence(const Json& event) {
    return std::ranges::any_of(std::array{"confidence", "confidenceLabel", "confidence_label"},
                               [&](const char* name) { return !event[name].is_null(); });
}

// Needs no task, as it reads what score_progress_event has stored. scorePoints goes before points
// because the latter may still hold what was proposed: scorePoints 4 beside points 9 counts as 4.
std::int64_t scored_points(const Json& event) {
    const auto points = first_lenient_integer({event["scorePoints"], event["score_points"], event["points"]});
    return std::max<std::int64_t>(points.value_or(0), 0);
}

}

Json score_progress_event(const Json& task, Json event) {
    if (!event.is_object()) return event;
    const std::string method_id(first_nonempty_text(event, {"methodId", "method_id"}));
    const std::int64_t points = event_points(task, method_id, event);
    set_both(event, "scorePoints", "score_points", points);
    // A value that came with the event is kept, so it can differ from the settled scorePoints.
    if (!event.contains("points")) event.set("points", points);

    // The method's mode and times replace the event's own. A field that the method lacks leaves
    // the event as it came.
    const Json& method = find_completion_method(task, method_id);
    for (const auto& [camel, snake] : scoring_fields)
        if (const Json* value = first_member(method, {camel, snake})) set_both(event, camel, snake, *value);

    const std::string label = method_confidence_label(task, method_id);
    // A confidence in any of the three spellings keeps the method's label out, so the two can't
    // contradict each other.
    if (!label.empty() && !has_confidence(event)) {
        event.set("confidence", label);
        set_both(event, "confidenceLabel", "confidence_label", label);
    }
    return event;
}

Json score_breakdown_entry(const Json& event) {
    const Json* own_confidence = event.find("confidence");
    const Json& confidence = own_confidence ? *own_confidence : event["evidence"]["confidence"];
    std::string_view label = first_nonempty_text(event, {"confidenceLabel", "confidence_label"});
    if (label.empty()) label = text_of(confidence);

    const auto text = [&](Keys keys) { return first_nonempty_text(event, keys); };
    const auto value = [&](Keys keys) -> const Json& { return first_present_key(event, keys); };
    const std::string_view key = text({"dedupeKey", "dedupe_key"}), id = text({"eventId", "event_id"}),
                           method = text({"methodId", "method_id"}),
                           source = text({"sourceEventId", "source_event_id"});
    const Json &checkpoint = value({"checkpointSec", "checkpoint_sec"}),
               &window = value({"evaluationWindowSec", "evaluation_window_sec"}),
               &time = value({"gameTimeSec", "game_time_sec"}), &mode = value({"scoringMode", "scoring_mode"});
    const std::int64_t points = scored_points(event);
    // A missing label becomes null in the entry, not an empty text.
    const Json confidence_label = label.empty() ? Json() : Json(label);
    // In the order of the keys, which is quickest: there are dozens of events on each tick.
    return Json::object({{"checkpointSec", checkpoint},
                         {"checkpoint_sec", checkpoint},
                         {"confidence", confidence},
                         {"confidenceLabel", confidence_label},
                         {"confidence_label", confidence_label},
                         {"dedupeKey", key},
                         {"dedupe_key", key},
                         {"evaluationWindowSec", window},
                         {"evaluation_window_sec", window},
                         {"eventId", id},
                         {"event_id", id},
                         {"gameTimeSec", time},
                         {"game_time_sec", time},
                         {"label", text({"label"})},
                         {"methodId", method},
                         {"method_id", method},
                         {"scorePoints", points},
                         {"score_points", points},
                         {"scoringMode", mode},
                         {"scoring_mode", mode},
                         {"sourceEventId", source},
                         {"source_event_id", source}});
}

std::int64_t sum_event_score_points(std::span<const Json> scored_events) {
    std::int64_t total = 0;
    // A total that would overflow stays at the limit of the type and doesn't wrap round to a
    // negative one.
    for (const Json& event : scored_events) total = saturating_add(total, scored_points(event));
    return total;
}

Json score_track_json(const QuestScoreTrack& track) {
    if (track.task_ids.empty()) return {};
    Json thresholds = Json::object();
    for (const char* key : {"s", "a", "b", "c"}) {
        const auto found = track.thresholds.find(key);
        // A threshold that the track lacks is written as 0, so the block has all four keys.
        thresholds.set(key, found == track.thresholds.end() ? 0 : found->second);
    }
    // Must come before the block is built, since thresholds is moved away there. This grade goes
    // out as scoreGrade; "grade" is what cap_overall_grade makes of it with the ranks of the
    // single tasks, so the two may differ.
    const std::string_view score_grade = grade_for_score(track.rating_score, thresholds);
    Json block = Json::object(
        {{"thresholds", std::move(thresholds)}, {"grade", cap_overall_grade(score_grade, track.task_grade_ranks)}});
    set_both(block, "taskIds", "task_ids", track.task_ids);
    set_both(block, "rawScore", "raw_score", track.raw_score);
    set_both(block, "ratingScore", "rating_score", track.rating_score);
    set_both(block, "scorePar", "score_par", track.score_par);
    set_both(block, "scoreGrade", "score_grade", score_grade);
    return block;
}

}
