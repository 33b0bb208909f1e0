#pragma once
#include <cstdint>
#include <optional>
#include <string_view>
#include "base/game/laning.hpp"
#include "base/game/live_match.hpp"
#include "coach/context/task_lane.hpp"

// What several evaluators look up in a task of the plan, in the game's own data, and in the tasks of the tick before.
namespace tarnivel::coach {

// A task's id, and its kind: the rules for points, times and texts go by either.
struct TaskKind {
    std::string_view id, type;
};
TaskKind task_kind(const Json& task);

std::optional<std::string_view> task_lane_role(std::string_view task_id);  // "TOP", "MID" or "ADC"

// When what happens counts for a task, in seconds. The ends count too.
struct TaskWindow {
    double start = 0, end = laning_ends;
    bool contains(double game_time) const { return game_time >= start && game_time <= end; }
};
inline constexpr TaskWindow mid_game{.start = laning_ends, .end = 7200};
TaskWindow task_window(const Json& task, TaskWindow otherwise = {});

// The player's creep score less that of the opponent in the task's lane
std::optional<std::int64_t> task_lane_cs_diff(std::string_view task_id, const LiveMatch& match);

// Null where there is none
const Json& previous_task_record(const Json& quest_state, std::string_view task_id);
const Json& task_lane_scenario(const Json& task);
const Json& task_lane_scenario_demoted(const Json& record);
const Json& cs_deficit_track(const Json& record);

// The last full minute that creep scores are compared at, in seconds
std::optional<std::int64_t> cs_marker_minute(double game_time);

// How a task deals with great monsters: "trade", "chain" or "loss_minimization"
std::optional<std::string_view> default_resource_mode(const Json& task, std::string_view task_id);

}
