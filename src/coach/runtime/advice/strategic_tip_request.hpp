#pragma once
#include "coach/advice/strategic_tip_payload.hpp"
#include "coach/runtime/coach_runtime.hpp"

// Requests for a strategy that a support may need now
namespace tarnivel::coach {

// Asks the backend, unless the match has had enough of that or something is being asked already. The answer is shown
// only if it still fits what the player does then.
void request_strategic_tip(CoachRuntime& coach, const TickView& tick, const StrategicTrigger& trigger,
                           const StrategicTipMemory& memory);

// Tells the backend that a decision may come up, so that it can answer sooner. The block is the pilot's.
void prepare_strategic_tip(CoachRuntime& coach, const TickView& tick, Json block, const StrategicTipMemory& memory);

}
