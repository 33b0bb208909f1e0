#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// In the player's own words: the service says what he means, and the coach answers by what he knows of the match.
Result<Json> answer_spoken_question(const CoachServices& services, GuardedLiveState& live, const Scope& scope,
                                    const Json& request);

}
