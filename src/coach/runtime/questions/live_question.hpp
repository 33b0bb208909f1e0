#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// Answers what the player asks during a match, within five seconds. A question is what he said, or what it is about
// ({kind, objective, lane}). The reply says what to speak and show, or why there is no answer; an error does so, too.
Result<Json> answer_live_question(const CoachServices& services, GuardedLiveState& live, const Scope& scope,
                                  const Json& request);

}
