#pragma once
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

// For each lane that a rule watches for roaming enemies ("MID", "TOP", "SUPPORT"): whether its enemy has left towards
// the player, or null when that can't be told. Null as a whole when no rule asks.
Json roam_windows(const ConditionContext& context);

}
