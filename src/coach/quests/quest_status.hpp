#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/json.hpp"

// The "quest_runtime_state_v1" tells overlays, local clients and the recording what the player's tasks are.
namespace tarnivel::coach {

// Its form while there are no tasks; quest_runtime_state.hpp makes the other one. The code says why: "auth_required",
// "unsupported_role", …
Json quest_planner_status(std::string_view role, double game_time, std::string_view code, const Json& plan,
                          std::uint64_t now_ms);

// False when something has changed that a reader would notice.
bool is_same_quest_state(const Json& state, const Json& other);

}
