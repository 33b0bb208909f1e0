#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "coach/reminders/conditions/truth.hpp"

namespace tarnivel::coach {

// A great monster's next time, from what the coach has just observed of this match
struct ObjectiveSpawn {
    double at = 0;  // game seconds
    std::string objective;
};
std::optional<ObjectiveSpawn> objective_timer_spawn(const Json& cycles, std::string_view game_id,
                                                    std::string_view objective, double game_time, std::uint64_t now_ms);

// The same at the moment of a condition
struct ConditionContext;
std::optional<ObjectiveSpawn> next_spawn(std::string_view objective, const ConditionContext& context);

// Whether the time before a spawn has begun that the condition names. It begins once for each spawn.
struct SpawnWindow {
    Truth matches = Truth::unknown;
    Json state;  // for the next call; null when nothing is known
};
SpawnWindow objective_spawn_window(const Json& condition, const ObjectiveSpawn& spawn, double game_time,
                                   const Json& previous, bool is_alone);
bool spawn_lead_meets_min_value(const Json& condition, double spawns_at, double game_time);

}
