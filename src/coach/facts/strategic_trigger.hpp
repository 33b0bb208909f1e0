#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// Why the backend is asked for a strategic tip: something has happened that is worth a change of direction.
struct StrategicTrigger {
    std::optional<std::uint64_t> level;  // the champion's, if the trigger is about one
    std::string trigger;                 // "level_6_strategy", "plan_deviation_strategy" and others
    std::string key;  // tells it from others: "strategic:dragon:420" for the dragon that appears after 420 seconds
    std::string objective;                            // "dragon:420"; empty when it is about none
    std::string target;                               // a short label, for the player
    std::string node_kind;                            // "objective_strategy" and others
    std::string role_policy;                          // an instruction for the backend
    std::string deviation_kind, deviation_direction;  // of a plan that no longer fits
    Json strong6_gate, plan_deviation, video_knowledge_routes;
    double game_time = 0, power_lead = 0;
    std::uint64_t time_horizon_sec = 0;  // how far ahead the strategy should reach
};

inline StrategicTrigger new_strategic_trigger(std::string_view key_suffix, StrategicTrigger trigger) {
    trigger.key = "strategic:" + std::string(key_suffix);
    return trigger;
}

}
