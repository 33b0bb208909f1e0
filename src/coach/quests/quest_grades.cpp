/*
 * Converts quest points to grades and back to the points still missing, and reads the loosely
 * written difficulty and informational settings of a plan. The grade functions share one table of
 * thresholds, ordered from "C" to "S", and "D" is what remains when none is reached. Ranks are
 * positions in the grade list, which makes grades comparable when the overall one is capped.
 */
#include "coach/quests/quest_grades.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view grades_by_rank[] = {"D", "C", "B", "A", "S"};

struct Threshold {
    std::string_view grade, key;
};
constexpr Threshold thresholds_upwards[] = {{"C", "c"}, {"B", "b"}, {"A", "a"}, {"S", "s"}};

struct DifficultyName {
    std::string_view name, difficulty;
};
constexpr DifficultyName difficulty_names[] = {
    {"easy", "easy"},        {"light", "easy"},    {"casual", "easy"}, {"轻松", "easy"},     {"advanced", "advanced"},
    {"advance", "advanced"}, {"进阶", "advanced"}, {"hard", "hard"},   {"hardcore", "hard"}, {"硬核", "hard"},
};

// A plain "no" settles it for all spellings; what says neither yes nor no leaves it to the next.
bool says_informational(const Json& task) {
    for (const char* key : {"informational", "isInformational", "is_informational"}) {
        const Json& flag = task[key];
        if (auto plain = flag.as_bool()) return *plain;
        if (flag.is_text() && one_of(ascii_lower(trim(text_of(flag))), {"1", "on", "yes", "true"})) return true;
        // The integer 0 isn't taken as a plain no; the next spelling is still asked.
        if (flag.is_integer() && flag != Json(0)) return true;
    }
    return false;
}

}

std::optional<std::int64_t> first_lenient_integer(JsonValues values) {
    for (const Json& value : values) {
        if (auto integer = json_i64_or_text(value)) return integer;
        if (value.kind() == Json::Kind::real) return rounded_i64(*value.as_f64());
    }
    return {};
}

// The lower-case key wins whenever it is there. If its value isn't an integer, the upper-case one
// isn't tried.
std::optional<std::int64_t> threshold_value(const Json& thresholds, std::string_view key) {
    const Json* value = thresholds.find(key);
    return value ? value->as_i64() : thresholds[ascii_upper(key)].as_i64();
}

std::string_view grade_for_score(std::int64_t score, const Json& thresholds) {
    // Goes from "S" downwards and skips missing thresholds. With c 2, b 4, a 6 and s 8, a score of
    // 7 gives "A".
    for (std::size_t i = std::size(thresholds_upwards); i-- > 0;) {
        const auto needed = threshold_value(thresholds, thresholds_upwards[i].key);
        if (needed && score >= *needed) return thresholds_upwards[i].grade;
    }
    return "D";
}

std::optional<NextGrade> next_grade_gap(std::int64_t score, const Json& thresholds) {
    // Negative scores count as 0, so the gap is never larger than the threshold itself.
    const std::int64_t reached = std::max<std::int64_t>(score, 0);
    for (const auto& [grade, key] : thresholds_upwards) {
        // A missing threshold becomes 0, which can't exceed the score, and is thereby passed over.
        // With c 2, b 4, a 6 and s 8, a score of 5 gives "A" with 1 point missing.
        const std::int64_t needed = threshold_value(thresholds, key).value_or(0);
        if (needed > reached) return NextGrade{grade, needed - reached};
    }
    return {};
}

// An unknown grade ranks 0, just like "D".
std::int64_t grade_rank(std::string_view grade) {
    const auto* found = std::ranges::find(grades_by_rank, grade);
    return found == std::end(grades_by_rank) ? 0 : found - std::begin(grades_by_rank);
}

std::string_view cap_overall_grade(std::string_view score_grade, std::span<const std::int64_t> task_ranks) {
    if (task_ranks.empty()) return score_grade;
    // Task ranks 1 and 3 with an "S" by score give min(1 + 1, 4) = 2, so "B". The clamp keeps the
    // index inside the list whatever ranks are passed in.
    const std::int64_t rank = std::min(std::ranges::min(task_ranks) + 1, grade_rank(score_grade));
    return grades_by_rank[std::clamp<std::int64_t>(rank, 0, std::size(grades_by_rank) - 1)];
}

// Case and outer spaces don't matter. A name that isn't in the table, "standard" included, gives
// "standard".
std::string_view normalize_quest_difficulty(const Json& difficulty) {
    const auto* found =
        std::ranges::find(difficulty_names, ascii_lower(trim(text_of(difficulty))), &DifficultyName::name);
    return found == std::end(difficulty_names) ? "standard" : found->difficulty;
}

std::string_view difficulty_label(std::string_view difficulty) {
    return difficulty == "easy" ? "轻松" : difficulty == "advanced" ? "进阶" : difficulty == "hard" ? "硬核" : "标准";
}

// Any one of the three signs is enough. A missing score par counts as 1, so its absence alone
// doesn't make a task informational.
bool is_informational_task(const Json& task) {
    return says_informational(task) ||
           ascii_equal(first_nonempty_text(task, {"gradeCapMode", "grade_cap_mode"}), "informational") ||
           first_lenient_integer({task["scorePar"], task["score_par"]}).value_or(1) < 1;
}

}
