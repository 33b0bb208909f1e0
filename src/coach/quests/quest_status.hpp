#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// The "quest_runtime_state_v1" tells overlays, local clients and the recording what the player's tasks are.
namespace tarnivel::coach {

// Its form while there are no tasks. The code says why: "auth_required", "unsupported_role", …
Json quest_planner_status(std::string_view role, double game_time, std::string_view code, const Json& plan,
                          std::uint64_t now_ms);

// Its form while there are tasks
struct QuestTick {
    const Json& snapshot;  // with what the game itself didn't tell
    const Json& player;
    std::span<const Json> domain_events;
    double game_time = 0;
    const Json& plan;
    const Json& previous_state;
    const Json &jungle_state, &jungle_status, &lane_pressure;  // for junglers; else null
};
Json build_quest_runtime_state(const QuestTick& tick);

// Stays the same while nothing has changed that a reader would notice.
std::string quest_state_fingerprint(const Json& state);

}
