#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include "base/core/json_fields.hpp"

// Tasks are graded "S" to "D" by the points they earn. Plans give the points for each grade under "s", "a", "b" and
// "c".
namespace tarnivel::coach {

// The first that reads as a whole number: floats are rounded, texts must hold nothing else.
std::optional<std::int64_t> first_lenient_integer(JsonValues values);

std::optional<std::int64_t> threshold_value(const Json& thresholds, std::string_view key);
std::string_view grade_for_score(std::int64_t score, const Json& thresholds);

struct NextGrade {
    std::string_view grade;
    std::int64_t missing_points = 0;
};
std::optional<NextGrade> next_grade_gap(std::int64_t score, const Json& thresholds);

std::int64_t grade_rank(std::string_view grade);  // from 0 for "D" to 4 for "S"

// Several tasks together are at most one grade better than the worst of them.
std::string_view cap_overall_grade(std::string_view score_grade, std::span<const std::int64_t> task_ranks);

std::string_view normalize_quest_difficulty(const Json& difficulty);  // "easy", "standard", "advanced" or "hard"
std::string_view difficulty_label(std::string_view difficulty);       // as Chinese readers know it

// Such a task only guides: it has no points and no grade.
bool is_informational_task(const Json& task);

}
