/*
 * Builds the record of one task for one tick. The role's evaluator supplies events, which are
 * deduplicated, scored and summed; the sum gives the rating, and the rating gives status and
 * texts. Fields go into a TwinRecord, which takes a camelCase and a snake_case name for one value.
 * Parts of the finished record, such as its progress events, the demotion flag and the creep
 * track, are read back on the next tick through the previous state, so renaming those fields
 * breaks that memory.
 */
#include "coach/quests/task_progress.hpp"
#include <algorithm>
#include <string>
#include "base/core/json_fields.hpp"
#include "base/game/match_fields.hpp"
#include "coach/guidance/status_light.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/role_task_metrics.hpp"
#include "coach/quests/task_events.hpp"
#include "coach/quests/task_metric.hpp"
#include "coach/quests/task_scoring.hpp"
#include "coach/quests/task_texts.hpp"
#include "coach/quests/twin_record.hpp"

namespace tarnivel::coach {

namespace {

// What the record takes over from the plan as it stands there
struct PlanField {
    std::string_view camel, snake;
    Json otherwise;  // where the plan has nothing
};
void take_plan_fields(TwinRecord& record, const Json& task) {
    // Built once, on the first call, and shared by later ones. Each row copies the plan's value as
    // it is, without checking its type, and the third column is used if neither spelling is there.
    static const PlanField fields[] = {{"generatedReason", "generated_reason", Json::array()},
                                       {"difficulty", "difficulty", "standard"},
                                       {"difficultyLabel", "difficulty_label", "标准"},
                                       {"goalText", "goal_text", ""},
                                       {"difficultySummary", "difficulty_summary", ""},
                                       {"activeWindow", "active_window", {}},
                                       {"checkpointSec", "checkpoint_sec", {}},
                                       {"processScoring", "process_scoring", {}},
                                       {"unlockCondition", "unlock_condition", {}},
                                       {"resourceSlots", "resource_slots", Json::array()},
                                       {"postgameAbilityTags", "postgame_ability_tags", Json::array()},
                                       {"primaryPostgameAbilityTag", "primary_postgame_ability_tag", ""},
                                       {"maxScore", "max_score", {}},
                                       {"completionMethods", "completion_methods", Json::array()}};
    for (const auto& [camel, snake, otherwise] : fields) {
        const Json* value = first_member(task, {camel, snake});
        record.set(camel, snake, value ? *value : otherwise);
    }
    // One value feeds both output fields, whichever of the three names the plan uses; "score" is
    // looked up first.
    const Json* score = first_member(task, {"score", "qualityScore", "quality_score"});
    record.set("score", score ? *score : Json::object());
    record.set("qualityScore", "quality_score", score ? *score : Json::object());
    record.set("name", json_first_string(task, {"name"}));
    record.set("slot", json_first_string(task, {"slot"}));
    record.set("gradeCapMode", "grade_cap_mode", json_first_string(task, {"gradeCapMode", "grade_cap_mode"}));
    // Order and priority are written as integers even if the plan lacks them or holds something
    // unreadable.
    record.set("displayOrder", "display_order",
               json_first_integer(task, {"displayOrder", "display_order"}).value_or(0));
    record.set("priorityScore", "priority_score",
               json_first_integer(task, {"priorityScore", "priority_score"}).value_or(0));
}

// Raw and rated points differ on purpose: with 34 earned and a target of 30, rawScore and
// progress.current say 34 while ratingScore says 30. The progress target and sThreshold are the
// same number.
void set_rating(TwinRecord& record, const TaskRating& rating) {
    record.set("scorePar", "score_par", rating.score_par);
    record.set("gradeThresholds", "grade_thresholds", rating.thresholds);
    record.set(
        "progress",
        Json::object({{"current", rating.earned}, {"target", rating.target}, {"completed", rating.is_completed()}}));
    record.set("rawScore", "raw_score", rating.earned);
    record.set("ratingScore", "rating_score", rating.rating_score());
    record.set("grade", rating.grade());
    // With no higher grade left, the next grade reads "S" with 0 points missing, so the fields
    // keep their types.
    record.set("nextGrade", "next_grade", rating.next ? rating.next->grade : "S");
    record.set("nextGradeDelta", "next_grade_delta", rating.next ? rating.next->missing_points : 0);
    record.set("nextGradeText", "next_grade_text", next_grade_text(rating));
    record.set("sThreshold", "s_threshold", rating.target);
    record.set("ratingPending", "rating_pending", rating.is_pending);
    record.set("informational", rating.is_informational);
}

// The breakdown covers the progress events alone; soft events are shown without a score entry.
void set_events(TwinRecord& record, std::vector<Json> progress, std::vector<Json> soft) {
    Json breakdown = Json::array();
    // Has to run before the events are moved into the record below, which leaves the vector
    // without them.
    for (const Json& event : progress) breakdown.push(score_breakdown_entry(event));
    record.set("scoreBreakdown", std::move(breakdown));
    record.set("progressEvents", Json(std::move(progress)));
    record.set("softEvents", Json(std::move(soft)));
}

// A label of the plan's own wins, in lower case. Otherwise a single method of medium confidence
// makes the whole task "medium"; if there is none the text is empty and build_task_progress leaves
// the field out.
std::string confidence_label(const Json& task) {
    const std::string_view own = first_nonempty_text(task, {"confidenceLabel", "confidence_label", "confidence"});
    if (!own.empty()) return ascii_lower(own);
    const bool has_unsure_method = std::ranges::any_of(task_completion_methods(task).items(), [&](const Json& method) {
        return method_confidence_label(task, first_nonempty_text(method, {"id"})) == "medium";
    });
    return has_unsure_method ? "medium" : "";
}

Json resource_mode(const Json& task, std::string_view task_id) {
    const Json* own = first_member(task, {"resourceMode", "resource_mode"});
    // The plan's own mode is passed on unchanged, even one that default_resource_mode would not
    // recognise.
    return own ? *own : Json(default_resource_mode(task, task_id));
}

std::vector<Json> scored_events(const Json& task, std::vector<Json> events) {
    // Duplicates go before scoring, so that a finding booked twice earns its points once.
    events = dedupe_task_events(std::move(events));
    for (Json& event : events) event = score_progress_event(task, std::move(event));
    return events;
}

}

// The steps depend on each other: events, then rating, then status, then texts. The rating must be
// taken while the events are still here, because set_events moves them into the record.
Json build_task_progress(const Json& task, const TaskTick& tick) {
    const TaskKind kind = task_kind(task);
    TaskMetricOutcome outcome = evaluate_role_task_metrics(task, tick);
    // Takes just the progress events out of the outcome; its status and soft events are still
    // needed below.
    std::vector<Json> events = scored_events(task, std::move(outcome.progress_events));

    const TaskRating rating = rate_task(task, sum_event_score_points(events), tick.game_time);
    // Reaching the goal overrides whatever status the evaluator gave. Without one from either side
    // the task is "active".
    const std::string status = rating.is_completed() ? "completed" : outcome.status.value_or("active");
    const std::string_view status_label = task_status_label(kind, rating, tick.game_time),
                           importance = task_importance_label(task, rating);
    const TaskLine line{
        .importance = importance, .name = json_first_string(task, {"name"}), .status = status_label, .rating = rating};
    const bool is_demoted = is_lane_scenario_demoted(task, tick);
    // Each text is built from the one before it, so the order of these declarations matters.
    const std::string base_metric = base_task_metric(task, status, rating.is_pending),
                      metric = final_task_metric(task, base_metric, status, is_demoted),
                      compact_line = task_compact_line(line, metric);

    TwinRecord record;
    record.set("taskId", "task_id", kind.id);
    record.set("taskType", "task_type", kind.type);
    take_plan_fields(record, task);
    record.set("resourceMode", "resource_mode", resource_mode(task, kind.id));
    set_rating(record, rating);
    set_events(record, std::move(events), dedupe_task_events(std::move(outcome.soft_events)));

    record.set("status", status);
    record.set("statusLabel", "status_label", status_label);
    record.set("importanceLabel", "importance_label", importance);
    // A task that is not yet judged gets a muted light, whatever its status.
    record.set("statusLight", "status_light",
               status_light_lane_keys({.key = kind.id,
                                       .kind = kind.type,
                                       .lane = task_target_lane(task).value_or(""),
                                       .status = status,
                                       .label = status_label,
                                       .is_muted = rating.is_pending},
                                      tick.jungle_state, tick.jungle_status));
    // The field without "base" has the text chosen for this tick, while the base field keeps the
    // plan's wording. The base compact line is made from base_metric instead, so during
    // observation it shows the observing text and not the plan's.
    record.set("representativeMetric", "representative_metric", metric);
    record.set("baseRepresentativeMetric", "base_representative_metric",
               json_first_string(task, {"representativeMetric", "representative_metric"}));
    record.set("compactLine", "compact_line", compact_line);
    record.set("baseCompactLine", "base_compact_line", task_compact_line(line, base_metric));

    const std::string progress_text = task_progress_text(rating);
    const Json method_texts = completion_method_texts(task_completion_methods(task));
    // The nested object is plain Json, so both spellings of its fields are written out by hand.
    record.set("detail", Json::object({{"title", compact_line},
                                       {"currentProgressText", progress_text},
                                       {"current_progress_text", progress_text},
                                       {"methodText", method_texts},
                                       {"method_text", method_texts}}));
    if (const Json& scenario = first_present_key(task, {"laneScenario", "lane_scenario"}); !scenario.is_null()) {
        record.set("laneScenario", "lane_scenario", scenario);
        // Stored for the next tick, where is_lane_scenario_demoted falls back on it for a deficit
        // of 1 to 5 creeps.
        record.set("laneScenarioDemoted", "lane_scenario_demoted", is_demoted);
    }
    // Stored so that the next minute's sample finds its baseline; tasks without a track don't get
    // the field at all.
    if (Json track = next_cs_deficit_track(task, tick); !track.is_null())
        record.set("csDeficitTrack", "cs_deficit_track", std::move(track));
    if (const std::string confidence = confidence_label(task); !confidence.empty())
        record.set("confidenceLabel", "confidence_label", confidence);
    return record.json();
}

}
