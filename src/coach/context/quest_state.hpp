#pragma once
#include <cstdint>
#include <string>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// As all have been told: an area of the bridge's state
struct SharedQuestState {
    Json quest_state;
    std::uint64_t quest_state_updated_at_ms = 0;
};

// The tasks of a quest runtime state that are under way
std::vector<std::string> quest_task_ids(const Json& quest_state);

}
