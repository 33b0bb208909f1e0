#pragma once
#include <optional>
#include <string_view>
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/objective_spawns.hpp"

// Conditions about the jungle and its monsters: where the enemy jungler was seen, who reaches what in time, and how the
// player and his allies are.
namespace tarnivel::coach {

// The rule may tell the jungler to stay near allies while his opponent can't be seen.
enum class RuleAim : bool { any, escort };
ConditionAnswer evaluate_jungle_condition(const Json& condition, const ConditionContext& context, RuleAim aim);

// The part of the map that a condition on the enemy jungler means: "upper", "lower", "mid" or "any"
std::optional<std::string_view> enemy_jungler_area(const Json& condition, const ConditionContext& context);

// The first scuttle crabs; they depend on the version of the game.
std::optional<ObjectiveSpawn> scuttle_first_spawn(const LiveMatch& match, const Json& evidence);

}
