/*
 * Rates a phase by adding up the scores of its tasks and grading the sums. The PhaseRating
 * constructor passes each task that isn't informational to rate(), which writes the task's record
 * and adds its score to the overall track and to one of two others, steady or result. After that
 * json() grades the tracks and puts the document together. Points are capped for each task before
 * they are added, so the overall rating can be lower than the raw score suggests.
 */
#include "coach/quests/phase_rating.hpp"
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "coach/quests/completion_methods.hpp"
#include "coach/quests/quest_grades.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/quests/task_scoring.hpp"
#include "coach/quests/twin_record.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view recorded = "recorded", pending = "pending", unassessed = "unassessed";

struct Assessment {
    std::string_view status, reason;
};
// The status is looked at before the pending flag, so an observing task with ratingPending set is
// unassessed, not pending. Any other status, an empty one included, counts as recorded unless the
// flag is true.
Assessment assess(const Json& task) {
    const std::string_view status = first_nonempty_text(task, {"status"});
    if (status == "unavailable") return {unassessed, "runtime_unavailable"};
    if (status == "observing") return {unassessed, "runtime_observing"};
    if (status == "cancelled") return {unassessed, "runtime_cancelled"};
    const bool is_pending = first_present_key(task, {"ratingPending", "rating_pending"}).as_bool() == true;
    return is_pending ? Assessment{pending, "rating_pending"} : Assessment{recorded, "recorded_outcome"};
}

// Steady work is counted again and again, or at fixed times; anything else is a result.
bool is_steady(const Json& task) {
    // One method with another scoring mode makes the whole task a result. The check for an empty
    // list is needed because all_of is true for an empty range; a task without methods is a
    // result.
    const auto methods = task_completion_methods(task).items();
    return !methods.empty() && std::ranges::all_of(methods, [](const Json& method) {
        return one_of(ascii_lower(first_nonempty_text(method, {"scoringMode", "scoring_mode"})),
                      {"process", "checkpoint"});
    });
}

struct TaskScore {
    std::int64_t raw = 0, rating = 0, par = 0;
    Json thresholds;
    std::string_view grade;
};
// Missing or negative points count as zero. With an "s" threshold of 100, 130 raw points give a
// rating of 100 while raw stays 130; without that threshold the rating equals the raw score.
TaskScore score_of(const Json& task) {
    auto points = [&](const char* camel, const char* snake) {
        return std::max<std::int64_t>(first_lenient_integer({task[camel], task[snake]}).value_or(0), 0);
    };
    TaskScore score{.raw = points("rawScore", "raw_score"),
                    .par = points("scorePar", "score_par"),
                    .thresholds = member_or(task, {"gradeThresholds", "grade_thresholds"}, Json::object())};
    // Points beyond the best grade count no more.
    const auto best = threshold_value(score.thresholds, "s");
    score.rating = best ? std::max<std::int64_t>(std::min(score.raw, *best), 0) : score.raw;
    score.grade = grade_for_score(score.rating, score.thresholds);
    return score;
}

// Thresholds are added up along with the points, so a track is graded on the scale of its own
// tasks. Two tasks with "s" at 100 each and raw scores of 150 and 40 give a rating of 140 against
// 200: the surplus of one can't make up for the other. A missing or negative threshold adds zero.
void add_score(QuestScoreTrack& track, const std::string& task_id, const TaskScore& score) {
    track.task_ids.push_back(task_id);
    track.task_grade_ranks.push_back(grade_rank(score.grade));
    track.raw_score = saturating_add(track.raw_score, score.raw);
    track.rating_score = saturating_add(track.rating_score, score.rating);
    track.score_par = saturating_add(track.score_par, score.par);
    for (const char* key : {"s", "a", "b", "c"}) {
        std::int64_t& sum = track.thresholds[key];
        sum = saturating_add(sum, std::max<std::int64_t>(threshold_value(score.thresholds, key).value_or(0), 0));
    }
}

// Holds the running sums of one rating. The constructor does the counting and json() moves the
// task list out, so an object serves for a single call of json().
class PhaseRating {
public:
    // state_ has to stay declared before difficulty_, because own_difficulty() reads it while the
    // members are being initialised.
    explicit PhaseRating(const Json& state) : state_(state), difficulty_(normalize_quest_difficulty(own_difficulty())) {
        for (const auto& [id, task] : first_present_key(state, {"tasksById", "tasks_by_id"}).members())
            if (!is_informational_task(task)) rate(id, task);
    }

    Json json() {
        // When the state has no tasks, or only informational ones, there is nothing to grade and
        // the result is null.
        if (tasks_.empty()) return {};
        const std::string_view own_label = first_nonempty_text(state_, {"difficultyLabel", "difficulty_label"});
        const Json overall = score_track_json(overall_);
        TwinRecord rating;
        rating.set("schemaVersion", "schema_version", "quest_phase_rating_v1");
        rating.set("planId", "plan_id", first_present_key(state_, {"planId", "plan_id"}));
        rating.set("gameId", "game_id", first_present_key(state_, {"gameId", "game_id"}));
        rating.set("phaseId", "phase_id", member_or(state_, {"currentPhaseId", "current_phase_id"}, early_plan));
        rating.set("difficulty", difficulty_);
        // A label that the state brings along goes before the one derived from the difficulty.
        rating.set("difficultyLabel", "difficulty_label",
                   own_label.empty() ? difficulty_label(difficulty_) : own_label);
        rating.set("overallRawScore", "overall_raw_score", overall["rawScore"]);
        rating.set("overallRatingScore", "overall_rating_score", overall["ratingScore"]);
        rating.set("overallScorePar", "overall_score_par", overall["scorePar"]);
        rating.set("overallThresholds", "overall_thresholds", overall["thresholds"]);
        rating.set("overallScoreGrade", "overall_score_grade", overall["scoreGrade"]);
        rating.set("completionModel", "completion_model", "behavior_score_v2");
        rating.set("overallGrade", "overall_grade", overall["grade"]);
        rating.set("gradeScale", "grade_scale", overall["thresholds"]);
        rating.set("trainingChallenge", "training_challenge",
                   first_present_key(state_, {"trainingChallenge", "training_challenge"}));
        // The same tasks as in the overall score, split into two tracks; each has its own summed
        // thresholds and therefore its own grade.
        rating.set("executionSplit", "execution_split",
                   Json::object({{"schemaVersion", "quest_execution_split_v1"},
                                 {"schema_version", "quest_execution_split_v1"},
                                 {"steady", score_track_json(steady_)},
                                 {"result", score_track_json(result_)}}));
        // Must come before the tasks are moved into the record below, since coverage() takes its
        // total from the size of that list.
        rating.set("assessmentCoverage", "assessment_coverage", coverage());
        // Shows the raw points, which aren't capped, next to the overall grade.
        rating.set("summary", fmt::format("前期行为评分：{}分（{}）", overall_.raw_score, text_of(overall["grade"])));
        rating.set("tasks", std::move(tasks_));
        return rating.json();
    }

private:
    const Json& own_difficulty() const {
        return first_present_key(state_, {"difficulty", "questDifficulty", "quest_difficulty"});
    }

    // The score joins the sums whatever the assessment says; the assessment goes into the task's
    // record and picks the counter for coverage().
    void rate(const std::string& id, const Json& task) {
        const Assessment assessment = assess(task);
        // Exactly one counter goes up for each task, so the three always add up to the number of
        // rated tasks.
        ++(assessment.status == recorded ? recorded_ : assessment.status == pending ? pending_ : unassessed_);
        const TaskScore score = score_of(task);
        const bool steady = is_steady(task);
        add_score(overall_, id, score);
        add_score(steady ? steady_ : result_, id, score);

        const std::string_view difficulty = first_nonempty_text(task, {"difficulty"});
        TwinRecord record;
        record.set("taskId", "task_id", id);
        record.set("name", text_or_null(first_nonempty_text(task, {"name"})));
        // The task's own difficulty goes first, and that of the phase fills in when the task has
        // none.
        record.set("difficulty", difficulty.empty() ? difficulty_ : normalize_quest_difficulty(difficulty));
        record.set("representativeMetric", "representative_metric",
                   text_or_null(first_nonempty_text(task, {"representativeMetric", "representative_metric"})));
        record.set("status", text_or_null(first_nonempty_text(task, {"status"})));
        record.set("assessment", Json::object({{"status", assessment.status},
                                               {"reason", assessment.reason},
                                               {"scope", "task_outcome"},
                                               {"decisionQuality", "not_assessed"}}));
        record.set("rawScore", "raw_score", score.raw);
        record.set("ratingScore", "rating_score", score.rating);
        record.set("scorePar", "score_par", score.par);
        record.set("gradeThresholds", "grade_thresholds", score.thresholds);
        record.set("scoreBreakdown", "score_breakdown",
                   member_or(task, {"scoreBreakdown", "score_breakdown"}, Json::array()));
        record.set("postgameAbilityTags", "postgame_ability_tags",
                   member_or(task, {"postgameAbilityTags", "postgame_ability_tags"}, Json::array()));
        record.set("primaryPostgameAbilityTag", "primary_postgame_ability_tag",
                   member_or(task, {"primaryPostgameAbilityTag", "primary_postgame_ability_tag"}, ""));
        record.set("grade", score.grade);
        // B is enough to pass, but only S counts as completed: a task graded A is passed and not
        // completed.
        record.set("passed", one_of(score.grade, {"S", "A", "B"}));
        record.set("completed", score.grade == "S");
        record.set("executionGroup", "execution_group", steady ? "steady" : "result");
        // The key is left out when there is no label, unlike name or status, which are written as
        // null.
        if (const auto label = first_nonempty_text(task, {"confidenceLabel", "confidence_label", "confidence"});
            !label.empty())
            record.set("confidenceLabel", "confidence_label", label);
        tasks_.push(record.json());
    }

    // Three recorded tasks out of five give "partial". With none recorded the status is
    // "unassessed", even if every task is merely pending. The total can't be zero here, as json()
    // returns before that.
    Json coverage() const {
        const std::size_t total = tasks_.size();
        return Json::object({{"status", recorded_ == total ? "complete"
                                        : recorded_ == 0   ? "unassessed"
                                                           : "partial"},
                             {"totalTaskCount", total},
                             {"recordedTaskCount", recorded_},
                             {"pendingTaskCount", pending_},
                             {"unassessedTaskCount", unassessed_}});
    }

    // A reference, so the quest state must live as long as this object.
    const Json& state_;
    std::string_view difficulty_;
    QuestScoreTrack overall_, steady_, result_;
    std::size_t recorded_ = 0, pending_ = 0, unassessed_ = 0;
    Json tasks_ = Json::array();
};

}

// Both the schema version and the state must match exactly; anything else gives null before a task
// is read.
Json build_quest_phase_rating(const Json& quest_state) {
    const bool is_available =
        first_present_key(quest_state, {"schemaVersion", "schema_version"}).as_text() == "quest_runtime_state_v1" &&
        quest_state["state"].as_text() == "available";
    return is_available ? PhaseRating(quest_state).json() : Json();
}

}
