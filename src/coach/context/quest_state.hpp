#pragma once
#include <cstdint>
#include <string>
#include <vector>
#include "base/core/shared_json.hpp"

namespace tarnivel::coach {

// The latest one, for whoever comes later: an area of the bridge's state
struct SharedQuestState {
    SharedJson quest_state;
    std::uint64_t quest_state_updated_at_ms = 0;
};

// A quest runtime state as others are told it: they may know its lists by their older names too. For the coach itself
// each list stands there once, because late in a match they are long.
Json told_quest_state(Json quest_state);

// The tasks of a quest runtime state that are under way
std::vector<std::string> quest_task_ids(const Json& quest_state);

}
