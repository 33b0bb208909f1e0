#pragma once
#include <vector>
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

namespace tarnivel::coach {

// Adds those whom the player names together, "Corki and Rell" or "Corki or Rell", to a plan that has room for one
// alone: `players` by their ids. A question about where they are is then about them, and not about all enemies.
Json plan_with_all_named(const Said& said, Json plan);

// The plan for each of them; empty where the question is about one, or about all at once.
std::vector<Json> plans_for_each(const Json& plan);

}
