#pragma once
#include "coach/advice/plan_request.hpp"
#include "coach/runtime/advice/teaching_delivery.hpp"

namespace tarnivel::coach {

// The client context as the next tick would see it. For answers that come between two ticks.
Result<Json> current_client_context(const CoachServices& services, const Scope& scope);

// Takes in a plan that the backend has made and shows it to everyone. Fails with "stale_mainline_response" when the
// match, the player or his wishes are no longer those that it was made for.
Result<> accept_plan(CoachRuntime& coach, const Scope& scope, const PlanPhase& plan, const PlanReply& reply,
                     const TeachingAsker& asker);

}
