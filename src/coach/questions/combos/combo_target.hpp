#pragma once
#include "base/game/live_match.hpp"

// Whom a combo is meant for. Plans name players by their place in the match's list, "p7", which holds for that list
// only.
namespace tarnivel::coach {

// The enemy that a plan names; null when it names none, or no enemy
const LivePlayer* planned_enemy(const Json& plan, const LiveMatch& match);

// Keeps the enemy's champion in the plan's `_assassinIntent`, so that the next question can be about the same one.
void remember_combo_target(Json& plan, const LiveMatch& match);
// The last question's plan, with the place that this enemy has in the list now
Json plan_with_combo_target(Json plan, const LiveMatch& match);

bool can_reckon_combos(const LivePlayer& player);  // of his champion

}
