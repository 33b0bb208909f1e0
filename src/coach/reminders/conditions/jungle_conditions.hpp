#pragma once
#include <optional>
#include <string_view>
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/objective_spawns.hpp"

// What conditions about the jungle and its monsters rest on.
namespace tarnivel::coach {

// The part of the map that a condition on the enemy jungler means: "upper", "lower", "mid" or "any"
std::optional<std::string_view> enemy_jungler_area(const Json& condition, const ConditionContext& context);

// The first scuttle crabs; they depend on the version of the game.
std::optional<ObjectiveSpawn> scuttle_first_spawn(const LiveMatch& match, const Json& evidence);

}
