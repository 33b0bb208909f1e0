#pragma once
#include <cstdint>
#include <span>
#include "base/game/live_match.hpp"

namespace tarnivel::coach {

// What the state of the player's tasks is made from on a tick
struct QuestTick {
    const LiveMatch& match;
    std::span<const Json> domain_events;
    double game_time = 0;
    std::uint64_t now_ms = 0;
    const Json& plan;
    const Json& previous_state;
    const Json &jungle_state, &jungle_status;  // for junglers; else null
    const Json& lane_pressure;                 // null when nobody saw the lanes
    const Json &client_context, &screen;       // what other programs report, and what was seen
};

// The "quest_runtime_state_v1" of a running plan: how each task of its current phase stands, the one that the overlay
// shows first, and the light that sums them up. A plan without tasks gives the form that says so.
Json build_quest_runtime_state(const QuestTick& tick);

}
