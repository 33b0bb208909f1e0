#pragma once
#include <cstdint>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// What a task's events are worth: its completion methods decide, whatever an evaluator proposed.
namespace tarnivel::coach {

Json score_progress_event(const Json& task, Json event);
Json score_breakdown_entry(const Json& scored_event);
std::int64_t sum_event_score_points(std::span<const Json> scored_events);

// Several tasks that are rated together
struct QuestScoreTrack {
    std::vector<std::string> task_ids;
    std::vector<std::int64_t> task_grade_ranks;
    std::map<std::string, std::int64_t, std::less<>> thresholds;  // by "s", "a", "b" and "c"
    std::int64_t raw_score = 0, rating_score = 0, score_par = 0;
};
Json score_track_json(const QuestScoreTrack& track);  // null without tasks

}
