#pragma once
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/condition_memory.hpp"

namespace tarnivel::coach {

// Follows what the rules ask about, and writes it into the readings: `waveMovement`, `selfLeftHome`,
// `opponentNewItems`. Once for each pass, before the rules.
void note_teaching_moments(ConditionMemory& memory, Json& readings, const ConditionContext& context);

}
