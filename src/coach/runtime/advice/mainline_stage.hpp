#pragma once
#include "coach/advice/plan_requests.hpp"
#include "coach/runtime/coach_runtime.hpp"

namespace tarnivel::coach {

// Asks the backend for the plan of the match when it is time for one. The phase is "opening", "mid" or "late".
void run_mainline_update_stage(CoachRuntime& coach, const TickView& tick, std::string_view phase);

// Tells everyone that a plan is being made, and in the end what became of it.
void start_plan_request(CoachRuntime& coach, PlanRequest request, Json payload);

// What the backend is told of the match as it is now
Json mainline_payload(CoachRuntime& coach, const TickView& tick, std::string_view phase);

}
