#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "coach/quests/quest_grades.hpp"
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

// How a task stands by the points that were earned
struct TaskRating {
    bool is_informational = false;  // it only guides, and has no points
    bool is_pending = false;        // too early in the match to judge it
    std::int64_t score_par = 0;     // the points that a good player earns
    Json thresholds;                // for the grades
    std::int64_t earned = 0, target = 0;
    std::optional<NextGrade> next;

    std::int64_t rating_score() const;  // no more than the target
    std::string_view grade() const;     // "S" to "D", "pending" or "informational"
    bool is_completed() const { return grade() == "S"; }
};
TaskRating rate_task(const Json& task, std::int64_t earned, double game_time);

}
