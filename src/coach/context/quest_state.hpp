#pragma once
#include <string>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The tasks of a quest runtime state that are under way
std::vector<std::string> quest_task_ids(const Json& quest_state);

}
