#pragma once
#include "coach/jungle/objectives/objective.hpp"

namespace tarnivel::coach {

// Where the enemy jungler is as seen from the monster, by the surest source that there is. A place that none of them
// gives is never claimed: {known, dead, relationToObjective, side, threat, source, …}.
Json enemy_jungler_objective_relation(const ObjectiveView& view);

}
