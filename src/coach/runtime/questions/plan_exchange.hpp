#pragma once
#include "base/core/async.hpp"
#include "coach/context/tick_view.hpp"

namespace tarnivel::coach {

// Has the service say what a question is about. Whatever goes wrong, the result says it: in "questionFailure", or with
// the plan's family "service_unavailable".
Json request_question_plan(const CoachServices& services, const Scope& scope, Json request);

}
