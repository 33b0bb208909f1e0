#pragma once
#include "coach/runtime/coach_runtime.hpp"

// A short reminder may become a line of advice from the backend: one request at a time, a minute apart, and none for a
// while after failures.
namespace tarnivel::coach {

// True when it has dealt with the tick, which then asks for nothing else.
bool select_live_trigger(CoachRuntime& coach, const TickView& tick);

// Judges the short reminder. What was asked for one that has changed is given up.
void run_short_reminder_stage(CoachRuntime& coach, const TickView& tick);

}
