#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/life_history.hpp"

// Conditions on the players' situation: who lives, who is near, who plays what, and which buildings stand.
namespace tarnivel::coach {

struct LifeHistory;

ConditionAnswer evaluate_situation_condition(const Json& condition, const ConditionContext& context,
                                             LifeHistory& history);

// What a team's players brought along: a champion, a summoner spell or a keystone rune, or what their champions are
// good at
ConditionAnswer evaluate_roster(const Json& condition, const ConditionContext& context);

// Whether a condition, or any rule that is on, asks what only the minimap shows
bool condition_needs_map_state(const Json& condition);
bool rules_use_map_state(const Json& rules);
bool rules_use_enemy_jungler_seen(const Json& rules);

}
