#pragma once
#include <vector>
#include "coach/quests/runtime_events.hpp"
#include "coach/quests/task_lookups.hpp"
#include "coach/quests/task_progress.hpp"

// Tasks about a player's own deaths, and about the fight that he takes once he has grown.
namespace tarnivel::coach {

std::vector<Json> low_quality_death_events(const TaskTick& tick);

// For sure: false while the events don't tell every death that the scoreboard counts.
bool no_death_in_window(const TaskTick& tick, TaskWindow window);

// At each full minute of the task, whether the player lived through those before it
std::vector<Json> evaluate_clean_death_minute(const Json& task, const TaskTick& tick);

// His first part in a kill between level 6 and the end of the laning phase
RoleMetricRecord evaluate_scaling_spike_play(const TaskTick& tick);

}
