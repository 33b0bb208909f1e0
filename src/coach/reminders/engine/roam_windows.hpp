#pragma once
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"

namespace tarnivel::coach {

// For each lane that a rule watches for roaming enemies ("MID", "TOP", "SUPPORT"): whether its enemy has left towards
// the player, or null when that can't be told. `cues` says how: "approaching", "nearby" or "missing". Null as a whole
// when no rule asks. Once for each pass, after the other readings.
Json roam_windows(ConditionMemory& memory, const ConditionContext& context);

}
