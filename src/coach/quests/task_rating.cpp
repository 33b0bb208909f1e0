/*
 * Turns a task's points into a rating: its par, the points for each grade, the target, and whether
 * it is too early to judge. Rules are looked up in tables by task id or type, and a plan's own par
 * and thresholds come before them. Otherwise the thresholds grow with the par and the difficulty,
 * up to a cap. Grade and rated score are worked out on demand from the stored thresholds, so
 * rate_task has to fill those in first.
 */
#include "coach/quests/task_rating.hpp"
#include "base/core/numbers.hpp"
#include "base/game/match_fields.hpp"
#include "coach/quests/task_rules.hpp"

namespace tarnivel::coach {

namespace {

// The usual par is for tasks without a row in the table below. The higher one replaces the table's
// 18 where a breakthrough fills the slot "task".
constexpr std::int64_t usual_par = 18, breakthrough_par = 30;

constexpr TaskRule<std::int64_t> pars[] = {
    {"crossmap_trade", "", 20},
    {"early_resources", "", 30},
    {"enemy_jungle_pressure", "", 32},
    {"resource_loss_minimization", "", 15},
    {"", "enemy_jungle_pressure", 32},
    {"adc_carry_economy", "", 24},
    {"jungle_carry_economy", "", 24},
    {"adc_not_behind", "", 24},
    {"top_not_behind", "", 24},
    {"mid_not_behind", "", 24},
    {"", "solo_economy", 24},
    {"jungle_not_behind", "", 20},
    {"", "jungle_economy", 20},
    {"safe_scaling", "", 10},
    {"no_low_quality_death", "", 10},
    {"", "risk_control", 10},
    {"opportunistic_lane_play", "", 18},
    {"", "level_spike_gank", 15},
    {"mid_lane_pressure", "", 30},
    {"", "lane_breakthrough", 18},  // more where it is the task itself
    {"", "lane_pressure", 30},
};

struct Thresholds {
    double s, a, b, c;
    Json json() const {
        auto whole = [](double value) { return rounded_i64(value); };
        return Json::object({{"s", whole(s)}, {"a", whole(a)}, {"b", whole(b)}, {"c", whole(c)}});
    }
};
// These ignore both difficulty and par, so a plan that changes just the par of such a task doesn't
// move its grades.
constexpr TaskRule<Thresholds> fixed_thresholds[] = {{"early_resources", "", {30, 20, 10, 5}},
                                                     {"resource_loss_minimization", "", {15, 10, 5, 1}},
                                                     {"crossmap_trade", "", {20, 15, 10, 5}}};

// What a grade takes, as a part of the par
struct Difficulty {
    std::string_view name;
    Thresholds factors;
};
// A standard task with a par of 24 needs 30, 24, 17 and 10 points for S, A, B and C, rounded from
// 30, 24, 16.8 and 9.6. On "easy" the par itself is enough for an S.
constexpr Difficulty difficulties[] = {{"standard", {1.25, 1.0, 0.7, 0.4}},
                                       {"easy", {1.0, 0.75, 0.5, 0.25}},
                                       {"advanced", {1.4, 1.1, 0.8, 0.5}},
                                       {"hard", {1.6, 1.25, 0.9, 0.6}}};

// More can't be earned in these tasks.
constexpr TaskRule<std::int64_t> threshold_caps[] = {
    {"jungle_not_behind", "", 24}, {"jungle_carry_economy", "", 52}, {"adc_not_behind", "", 36},
    {"top_not_behind", "", 36},    {"mid_not_behind", "", 36},       {"adc_carry_economy", "", 40},
    {"safe_scaling", "", 10},      {"scaling_spike_play", "", 15},   {"no_low_quality_death", "", 12}};

// From which second on a task is judged. A type's rule leaves out the ids that have a time of their own.
struct RatingStart {
    std::string_view id, type;
    double seconds;
    // The default is a dash and not empty, since an empty one would also leave out tasks that have
    // no id.
    std::string_view except = "-", except_also = "-";

    bool fits(const TaskKind& task) const {
        if (type.empty()) return task.id == id;
        return task.type == type && task.id != except && task.id != except_also;
    }
};
// A task is pending while any fitting row lies ahead, so the exceptions are needed: without its
// own, "adc_not_behind" of type "duo_economy" would wait until 480 instead of 180.
// "adc_carry_economy" needs none, as both of its times are 480.
constexpr RatingStart rating_starts[] = {
    {"", "level_spike_gank", 360},
    {"jungle_not_behind", "", 180},
    {"adc_carry_economy", "", 480},
    {"jungle_carry_economy", "", 180},
    {"adc_not_behind", "", 180},
    {"mid_not_behind", "", 180},
    {"top_not_behind", "", 180},
    {"", "duo_economy", 480, "adc_not_behind"},
    {"", "jungle_economy", 480, "jungle_not_behind", "jungle_carry_economy"},
    {"no_low_quality_death", "", 180},
    {"safe_scaling", "", 840},
    {"", "risk_control", 840, "no_low_quality_death"},
};

std::int64_t task_score_par(const Json& task, const TaskKind& kind) {
    const auto own = json_first_integer(task, {"scorePar", "score_par"});
    // A par of zero or less in the plan becomes 1.
    if (own) return std::max<std::int64_t>(*own, 1);
    const auto* rule = find_task_rule(pars, kind);
    if (!rule) return usual_par;
    // Checks the rule that was found and not the task's type, so a task matched by its id keeps
    // the par of that row.
    const bool is_main_breakthrough = rule->type == "lane_breakthrough" && json_first_string(task, {"slot"}) == "task";
    return is_main_breakthrough ? breakthrough_par : rule->value;
}

// A plan's own count only if one of them can be read: else the task would be a "D" that has reached its goal.
bool has_thresholds(const Json& value) {
    return std::ranges::any_of(std::array{"s", "a", "b", "c"},
                               [&](const char* key) { return threshold_value(value, key).has_value(); });
}

// The plan's thresholds are returned unchanged, even if some grades are absent. Fixed ones come
// next, and the par is used last.
Json task_grade_thresholds(const Json& task, const TaskKind& kind, std::int64_t par) {
    if (const Json& own = first_present_key(task, {"gradeThresholds", "grade_thresholds"}); has_thresholds(own))
        return own;
    if (const auto* fixed = find_task_rule(fixed_thresholds, kind)) return fixed->value.json();

    const auto difficulty = normalize_quest_difficulty(task["difficulty"]);
    // The result is used without a check for the end, so each name that normalize_quest_difficulty
    // can return must have a row in the table.
    const Thresholds& factors = std::ranges::find(difficulties, difficulty, &Difficulty::name)->factors;
    const auto* cap = find_task_rule(threshold_caps, kind);
    auto points = [&](double factor) {
        // At least one point, so that a small par can't give a grade away for nothing.
        const auto needed = std::max<std::int64_t>(rounded_i64(static_cast<double>(par) * factor), 1);
        return cap ? std::min(needed, cap->value) : needed;
    };
    return Json::object(
        {{"s", points(factors.s)}, {"a", points(factors.a)}, {"b", points(factors.b)}, {"c", points(factors.c)}});
}

}

// Keeps the score between 0 and the target: points beyond an S don't count, and a negative sum
// counts as 0.
std::int64_t TaskRating::rating_score() const { return std::max<std::int64_t>(std::min(earned, target), 0); }

std::string_view TaskRating::grade() const {
    // Comes before the pending check, and before the thresholds are read, which are empty for such
    // tasks.
    if (is_informational) return "informational";
    return is_pending ? "pending" : grade_for_score(rating_score(), thresholds);
}

TaskRating rate_task(const Json& task, std::int64_t earned, double game_time) {
    TaskRating rating{.is_informational = is_informational_task(task), .thresholds = Json::object(), .earned = earned};
    // Informational tasks stop here with empty thresholds and the defaults for par, target and
    // next grade.
    if (rating.is_informational) return rating;

    const TaskKind kind = task_kind(task);
    // The start itself is no longer pending: a task that starts at 180 is judged at exactly 180
    // seconds. Pending hides the grade alone, and the points, target and next grade are still
    // filled in.
    rating.is_pending = std::ranges::any_of(
        rating_starts, [&](const RatingStart& start) { return game_time < start.seconds && start.fits(kind); });
    rating.score_par = task_score_par(task, kind);
    rating.thresholds = task_grade_thresholds(task, kind, rating.score_par);
    // If the plan's thresholds have no readable "s", the par becomes the target.
    rating.target = threshold_value(rating.thresholds, "s").value_or(rating.score_par);
    // Uses the points as earned, not the limited score.
    rating.next = next_grade_gap(earned, rating.thresholds);
    return rating;
}

}
