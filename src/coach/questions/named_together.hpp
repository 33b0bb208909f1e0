#pragma once
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Adds those whom the player names together, "Corki and Rell" or "Corki or Rell", to a plan that has room for one
// alone: `players` by their ids. A question about where they are is then about them, and not about all enemies.
Json plan_with_all_named(std::string_view words, Json plan, const Json& match_facts);

// The plan for each of them; empty where the question is about one, or about all at once.
std::vector<Json> plans_for_each(const Json& plan);

}
