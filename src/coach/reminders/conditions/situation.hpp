#pragma once
#include "base/core/json.hpp"
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

// What a team's players brought along: a champion, a summoner spell or a keystone rune, or what their champions are
// good at
ConditionAnswer evaluate_roster(const Json& condition, const ConditionContext& context);

// Whether any rule that is on asks what only the minimap shows
bool rules_use_map_state(const Json& rules);
bool rules_use_enemy_jungler_seen(const Json& rules);

}
