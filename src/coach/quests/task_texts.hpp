#pragma once
#include <string>
#include <string_view>
#include "coach/quests/task_rating.hpp"

// What the player reads of a task. These texts are Chinese whatever the page's language is: plans are.
namespace tarnivel::coach {

std::string next_grade_text(const TaskRating& rating);  // "+4到B"
std::string task_progress_text(const TaskRating& rating);
std::string_view task_status_label(const TaskKind& task, const TaskRating& rating, double game_time);
std::string_view task_importance_label(const Json& task, const TaskRating& rating);

// The line in the overlay. The metric says what to watch for.
struct TaskLine {
    std::string_view importance, name, status;
    const TaskRating& rating;
};
std::string task_compact_line(const TaskLine& line, std::string_view metric);

}
