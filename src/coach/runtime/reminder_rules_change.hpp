#pragma once
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"

namespace tarnivel::coach {

// The running match goes on with these rules. What others have left on the screen goes away.
void change_reminder_rules(const CoachServices& services, GuardedLiveState& live, const Json& rules);

}
