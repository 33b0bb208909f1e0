#pragma once
#include <set>
#include <string>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// "quest_progress_toast_v1" for every event that has earned a task points and hasn't been told yet; its key is added to
// the told ones.
std::vector<Json> take_progress_toasts(const Json& quest_state, std::set<std::string, std::less<>>& told);

}
