#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// "Grubs or drake?", "stay bot or help top?": the plan with what he chooses between as `options`, each a plan of its
// own, the first of which it is itself; as it was where he chooses between nothing that the coach can weigh.
Json plan_with_options(std::string_view words, Json plan, const Json& match_facts);

std::vector<std::string> monsters_named(std::string_view words, const Json& match_facts);  // the great ones, in order

}
