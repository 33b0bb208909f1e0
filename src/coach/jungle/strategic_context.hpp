#pragma once
#include "coach/facts/strategic_trigger.hpp"

// What the backend is told for a strategic tip: the judgement of the next great monster, and for a jungler that of his
// lanes.
namespace tarnivel::coach {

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
