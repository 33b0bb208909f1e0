#pragma once
#include <string_view>
#include "coach/context/tick_view.hpp"

// What the backend is told of the match when it is asked for the plan or for a lesson
namespace tarnivel::coach {

// The snapshot is null while the match loads. The events are "coach_event_context_v1".
Json build_strategic_context(const CoachServices& services, const TickView& tick, std::string_view phase,
                             const Json& events);

// The same for a plan that is to be made anew because the match has turned: "expectation_vs_actual"
void tell_of_turning_point(Json& payload, const TickView& tick, std::string_view phase, const Json& turning_point);

}
