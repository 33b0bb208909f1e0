#pragma once
#include <string_view>
#include "coach/reminders/conditions/condition_context.hpp"

// What conditions on who can join a fight around the player, and on enemies that were seen or not, rest on.
namespace tarnivel::coach {

// The coach's picture of the match, while it is this second's; null otherwise. Its `enemies` and `allies` each have an
// `index` among all players.
const Json& battlefield_for_conditions(const ConditionContext& context);
const Json& enemy_on_battlefield(const Json& battlefield, const LivePlayer* player);

// How long nobody has seen an enemy who could have been seen
double unseen_seconds(const Json& enemy, double game_time);

}
