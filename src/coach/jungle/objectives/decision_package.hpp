#pragma once
#include "coach/jungle/objectives/objective.hpp"

namespace tarnivel::coach {

// "jungle_resource_decision_tree_package_v1": what the monster is worth, what the decision needed and had, and what
// nobody may claim of it
Json build_jungle_resource_decision_tree_package(std::string_view key, double game_time,
                                                 const ObjectiveReasons& reasons, std::string_view user_action);

}
