#pragma once
#include <string>
#include "base/core/json.hpp"

// What the backend is told for a strategic tip: the judgement of the next great monster, and for a jungler that of his
// lanes.
namespace tarnivel::coach {

struct StrategicTrigger {
    std::string trigger;
    std::string id;  // "strategic:dragon:420" for the dragon that appears after 420 seconds
    std::string label;
    std::string node_kind;  // "objective_strategy" and others
    Json strong6_gate, video_route_keys;
    double game_time_sec = 0;
    std::uint64_t time_horizon_sec = 0;
};

struct ObjectiveStrategyInputs {
    const Json& status_decision;  // the jungle's status bubble
    const Json& policy_context;   // "live_policy_context_v1"
    const Json& objective_state;
    const Json& team_state;
};
Json build_objective_strategic_evidence(const StrategicTrigger& trigger, const ObjectiveStrategyInputs& inputs);

// The evidence is that of the function above.
Json compose_jungle_strategic_context(const StrategicTrigger& trigger, const Json& status_decision,
                                      const Json& objective_evidence, const Json& enemy_jungler_hypothesis);

}
