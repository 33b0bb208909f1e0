#pragma once
#include <span>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "coach/quests/task_lookups.hpp"

// Which of a match's domain events count for the tasks of a lane, with the points and words that they have there
namespace tarnivel::coach {

// By where the player had a part in a kill
std::vector<Json> side_lane_kill_events(std::span<const Json> domain_events, TaskWindow window);
std::vector<Json> mid_window_kill_events(std::span<const Json> domain_events, TaskWindow window);

std::vector<Json> window_tower_events(std::span<const Json> domain_events, TaskWindow window);  // no plates

// Until the laning phase ends
struct LaneMoments {
    std::string_view lane;
    double from = 0;  // seconds; above 0, the task is for players who have level 6
};
std::vector<Json> lane_kill_events(std::span<const Json> domain_events, LaneMoments moments);
std::vector<Json> lane_tower_events(std::span<const Json> domain_events, LaneMoments moments);  // shown, worth nothing
std::vector<Json> lane_soft_opportunity_events(std::span<const Json> domain_events, LaneMoments moments);

}
