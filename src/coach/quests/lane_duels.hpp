#pragma once
#include <optional>
#include <vector>
#include "coach/quests/runtime_events.hpp"
#include "coach/quests/task_evidence.hpp"
#include "coach/quests/task_progress.hpp"

// Whether a laner keeps up with his opponent, minute by minute until the fourteenth. What he earned in a minute has the
// same id on each of its ticks.
namespace tarnivel::coach {

RoleMetricRecord evaluate_carry_not_behind(const Json& task, const TaskTick& tick);
RoleMetricRecord evaluate_mid_not_behind(const Json& task, const TaskTick& tick);
RoleMetricRecord evaluate_top_not_behind(const Json& task, const TaskTick& tick);

// For a support: his carry against the other one, each minute, or at 8:00 and 14:00
RoleMetricRecord evaluate_support_not_behind(const TaskTick& tick);
RoleMetricRecord evaluate_adc_carry_economy(const TaskTick& tick);

// Both players of the bottom lane reach level 2 before the other two have.
std::vector<MethodEvidence> evaluate_level2_race(const Json& task, const TaskTick& tick);

struct BotLanePlayers {
    const LivePlayer &ally_carry, &ally_support, &enemy_carry, &enemy_support;
};
std::optional<BotLanePlayers> find_bot_lane_players(const TaskTick& tick);  // none unless all are known

}
