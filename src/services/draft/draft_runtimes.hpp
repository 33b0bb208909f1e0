#pragma once
#include <string>
#include "services/bridge/service_context.hpp"
#include "services/draft/draft_outlook.hpp"

namespace tarnivel {
class Json;
}

namespace tarnivel::draft {

// The champion pool for the pick and ban phase, kept fresh.
void start_bp_pool(const bridge::ServiceContext& context);

// Asks the backend for advice while a draft is on, and once more for the line-up that is played.
void start_draft_algorithm(const bridge::ServiceContext& context, DraftFollowers followers);

// The item plan of the running match. It exists also when the draft algorithm is switched off.
void start_build_plan(const bridge::ServiceContext& context);
void build_plan_runtime_tick(const bridge::ServiceContext& context, const Json& snapshot);  // once a second in a match

// The League client goes from one phase to another.
void note_gameflow_phase(const bridge::ServiceContext& context, const std::string& phase);

}
